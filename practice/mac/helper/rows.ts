/*
 * Translates elements read from the screen into accessibility roles and into the rows of a dump.
 * kindOf makes the choice of tag and role, and the other functions build on it, so a change there
 * reaches rows, receipts of presses and the filter for rows alike. A row also carries the
 * element's state, its bounds in whole points and a target that names the app's process, the
 * window and, where there is one, the page.
 */
import { type Kind, kindOfRole } from '../../../src/helper/program/element-kind.ts'
import type { HelperElement } from '../../../src/shared/desktop/helper/commands.ts'
import type { ScreenElement } from './accessibility.ts'
import { flat, type ReadWindow } from './sight.ts'

/**
 * Keyed by the role of the screen element. `listitem` is written out because its role is AXGroup:
 * with a tag of its own, it still passes isRow, which drops the tag 'group'.
 */
const kinds: Record<string, Kind> = {
  button: kindOfRole('AXButton'),
  cell: kindOfRole('AXCell'),
  checkbox: kindOfRole('AXCheckBox'),
  columnheader: kindOfRole('AXCell'),
  combobox: kindOfRole('AXComboBox'),
  gridcell: kindOfRole('AXCell'),
  heading: kindOfRole('AXHeading'),
  image: kindOfRole('AXImage'),
  link: kindOfRole('AXLink'),
  listitem: { tag: 'listitem', role: 'AXGroup' },
  menuitem: kindOfRole('AXMenuItem'),
  menuitemcheckbox: kindOfRole('AXMenuItem'),
  option: kindOfRole('AXRow'),
  radio: kindOfRole('AXRadioButton'),
  row: kindOfRole('AXRow'),
  rowheader: kindOfRole('AXCell'),
  searchbox: kindOfRole('AXTextField', 'AXSearchField'),
  slider: kindOfRole('AXSlider'),
  spinbutton: kindOfRole('AXIncrementor'),
  switch: kindOfRole('AXCheckBox', 'AXSwitch'),
  tab: kindOfRole('AXRadioButton', 'AXTabButton'),
  text: kindOfRole('AXStaticText'),
  textbox: kindOfRole('AXTextField'),
  webarea: kindOfRole('AXWebArea'),
}
const group: Kind = { tag: 'group', role: 'AXGroup' }
const scrollArea = kindOfRole('AXScrollArea')

/**
 * The order decides: `secure` wins over `multiline`, and both win over the role, so a secure
 * textbox becomes a secure text field. Scrolling counts only for a role that `kinds` doesn't list.
 */
export function kindOf({ role, multiline, secure, scroll }: ScreenElement): Kind {
  if (secure) return kindOfRole('AXTextField', 'AXSecureTextField')
  if (multiline) return kindOfRole('AXTextArea')
  return kinds[role] ?? (scroll ? scrollArea : group)
}

/**
 * Leaves the key `subrole` out when there is none, so that spreading the result into a row adds no
 * undefined field.
 */
export const roleOf = (element: ScreenElement) => {
  const { role, subrole } = kindOf(element)
  return { role, ...(subrole ? { subrole } : {}) }
}

/** What an element is, for the receipt of a press. */
export const hitOf = (element: ScreenElement) => ({ role: kindOf(element).role, label: element.name })

/** The address of the page that holds an element. */
export const documentOf = ({ session }: ScreenElement, { elements }: ReadWindow): string | undefined =>
  elements.find((each) => each.role === 'webarea' && each.session === session)?.url

/** An element as a line of a dump. */
export function rowOf(element: ScreenElement, window: ReadWindow, win: number): HelperElement {
  const { id, name, value, url, enabled, focused, selected, expanded, checked, scroll, isDefault } = element
  // The web area with the same session supplies the address. Without one, the target gets no
  // `document`.
  const document = documentOf(element, window)
  // Only undefined facts are dropped below: an empty `value` or a `selected` of false stays in the
  // row. `focused`, in contrast, appears only when true, and `enabled` is always there.
  const facts = { value, url, selected, expanded, checked, scroll, isDefault }
  return {
    tag: kindOf(element).tag,
    label: name,
    ...roleOf(element),
    ...Object.fromEntries(Object.entries(facts).filter(([, fact]) => fact !== undefined)),
    ...(focused ? { focused } : {}),
    enabled,
    win,
    ...flat(element.bounds),
    target: {
      source: 'ax',
      id,
      pid: window.app.pid,
      windowId: window.id,
      ...(document ? { document } : {}),
    },
  }
}

/** Containers get a row only if they scroll. */
export const isRow = (element: ScreenElement) => kindOf(element).tag !== 'group'
