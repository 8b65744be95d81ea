import { Refusal } from '../commands/command.ts'
import { type FirefoxElement, pageOf } from './elements.ts'

/** The callers wait 2.5 s for some readings. */
const READ_MS = 1500

const TEXT_ROLES = ['AXTextField', 'AXSearchField', 'AXTextArea', 'AXComboBox']
const ROW_ROLES = new Set([
  ...TEXT_ROLES,
  ...['AXLink', 'AXButton', 'AXMenuButton', 'AXMenuItem', 'AXDisclosureTriangle', 'AXCheckBox'],
  ...['AXRadioButton', 'AXPopUpButton', 'AXSlider', 'AXIncrementor'],
])

export const takesText = ({ role }: FirefoxElement): boolean => TEXT_ROLES.includes(role)

/** Names an element of a page to a later process, for which no reference is valid. */
export interface RowReference {
  /** The places of the element and of those around it among their siblings, from the page on. */
  path: readonly number[]
  /** Tells the element from another one at its place. */
  sig: string
  /** The address of the page. */
  pageUrl: string
}

const sigOf = ({ role, label }: FirefoxElement) => `${role} ${label}`

export function elementAt(window: FirefoxElement, { path, sig, pageUrl }: RowReference): FirefoxElement {
  const page = pageOf(window)
  if (page.url !== pageUrl) throw new Refusal('page-changed')
  let element: FirefoxElement | undefined = page
  for (const place of path) element = element?.children()[place]
  if (!element || element === page || sigOf(element) !== sig) throw new Refusal('stale-element')
  return element
}

/** Reads the controls and the text of a page. */
export function readRows(page: FirefoxElement, { maxRows, maxText }: { maxRows: number; maxText: number }) {
  const deadline = performance.now() + READ_MS
  const rows: object[] = []
  let text = ''
  let partial = false

  function visit(element: FirefoxElement, above: readonly number[]): void {
    for (const [place, child] of element.children().entries()) {
      const { role, label, value, url, secure, enabled } = child
      const isRow = ROW_ROLES.has(role)
      partial ||=
        performance.now() > deadline ||
        (isRow && rows.length >= maxRows) ||
        (maxText > 0 && text.length > maxText)
      if (partial) return
      const path = [...above, place]
      if (isRow) rows.push({ path, sig: sigOf(child), role, label, url, value, secure, enabled })
      if (role === 'AXStaticText' && maxText > 0) text += `${label}\n`
      // What is in a field is its value.
      if (!takesText(child) && role !== 'AXPopUpButton') visit(child, path)
    }
  }

  if (maxRows > 0 || maxText > 0) visit(page, [])
  return { rows, text: text.slice(0, maxText).trim(), partial }
}
