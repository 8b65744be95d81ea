import type { HelperElement } from '../../../src/shared/desktop/helper/commands.ts'
import type { ScreenElement } from './accessibility.ts'
import { flat, type ReadWindow } from './sight.ts'

/** How a Mac names a kind of element. */
interface Kind {
  /** The short tag that rows use. */
  tag: string
  role: string
  subrole?: string
}

const kinds: Record<string, Kind> = {
  button: { tag: 'button', role: 'AXButton' },
  cell: { tag: 'cell', role: 'AXCell' },
  checkbox: { tag: 'checkbox', role: 'AXCheckBox' },
  columnheader: { tag: 'cell', role: 'AXCell' },
  combobox: { tag: 'combobox', role: 'AXComboBox' },
  gridcell: { tag: 'cell', role: 'AXCell' },
  heading: { tag: 'heading', role: 'AXHeading' },
  image: { tag: 'image', role: 'AXImage' },
  link: { tag: 'link', role: 'AXLink' },
  listitem: { tag: 'listitem', role: 'AXGroup' },
  menuitem: { tag: 'menuitem', role: 'AXMenuItem' },
  menuitemcheckbox: { tag: 'menuitem', role: 'AXMenuItem' },
  option: { tag: 'row', role: 'AXRow' },
  radio: { tag: 'radio', role: 'AXRadioButton' },
  row: { tag: 'row', role: 'AXRow' },
  rowheader: { tag: 'cell', role: 'AXCell' },
  searchbox: { tag: 'textfield', role: 'AXTextField', subrole: 'AXSearchField' },
  slider: { tag: 'slider', role: 'AXSlider' },
  spinbutton: { tag: 'stepper', role: 'AXIncrementor' },
  switch: { tag: 'checkbox', role: 'AXCheckBox', subrole: 'AXSwitch' },
  tab: { tag: 'tab', role: 'AXRadioButton', subrole: 'AXTabButton' },
  text: { tag: 'text', role: 'AXStaticText' },
  textbox: { tag: 'textfield', role: 'AXTextField' },
  webarea: { tag: 'webarea', role: 'AXWebArea' },
}
const group: Kind = { tag: 'group', role: 'AXGroup' }
const scrollArea: Kind = { tag: 'scrollarea', role: 'AXScrollArea' }

export function kindOf({ role, multiline, secure, scroll }: ScreenElement): Kind {
  if (secure) return { tag: 'textfield', role: 'AXTextField', subrole: 'AXSecureTextField' }
  if (multiline) return { tag: 'textarea', role: 'AXTextArea' }
  return kinds[role] ?? (scroll ? scrollArea : group)
}

export const roleOf = (element: ScreenElement) => {
  const { role, subrole } = kindOf(element)
  return { role, ...(subrole ? { subrole } : {}) }
}

/** What an element is, for the receipt of a press. */
export const hitOf = (element: ScreenElement) => ({ role: kindOf(element).role, label: element.name })

/** An element as a line of a dump. */
export function rowOf(element: ScreenElement, window: ReadWindow, win: number): HelperElement {
  const { id, name, value, url, enabled, focused, selected, expanded, checked, scroll, isDefault } = element
  const page = window.elements.find((each) => each.role === 'webarea' && each.session === element.session)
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
      ...(page?.url ? { document: page.url } : {}),
    },
  }
}

/** Containers get a row only if they scroll. */
export const isRow = (element: ScreenElement) => kindOf(element).tag !== 'group'
