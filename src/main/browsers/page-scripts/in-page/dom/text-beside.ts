import { oneLine } from '../../../../../shared/util/one-line.ts'

export const FIELDS = 'input:not([type=hidden]), select, textarea, [contenteditable], [role=combobox]'
const LEVELS = 4
/** A longer text is a paragraph and names no field. */
const LABEL_MAX = 60

function boxOf(node: Node): DOMRect {
  const range = document.createRange()
  range.selectNode(node)
  return range.getBoundingClientRect()
}

function areOnOneLine(one: Node, other: Node): boolean {
  const [a, b] = [boxOf(one), boxOf(other)]
  return Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) >= Math.min(a.height, b.height) / 2
}

function textOf(node: Node): string {
  if (node instanceof Text) return oneLine(node.data)
  // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not name a field.
  return node instanceof HTMLElement && node.getClientRects().length > 0 ? oneLine(node.innerText) : ''
}

function textToward(field: Element, side: 'previousSibling' | 'nextSibling', controls: string): string {
  const isTicked = field.matches('[type=checkbox], [type=radio]')
  const holdsSeveral = (element: Element | null) => (element?.querySelectorAll(FIELDS).length ?? 0) > 1
  const holdsControl = (node: Node | null) =>
    node instanceof Element && (node.matches(controls) || node.querySelector(controls) !== null)
  let at: Element | null = field
  for (let level = 0; at && level < LEVELS; level++, at = at.parentElement) {
    // What stands beside several fields names all of them.
    if (level > 0 && holdsSeveral(at)) return ''
    for (let node = at[side]; node; node = node[side]) {
      if (holdsControl(node)) return ''
      const text = textOf(node)
      // A price names no field.
      if (!/\p{L}/u.test(text)) continue
      const isBeside = areOnOneLine(node, at)
      const isOfOther = holdsControl(node[side]) && areOnOneLine(node, node[side]!)
      const isUnclear = isOfOther || (isTicked && holdsSeveral(at.parentElement))
      return text.length > LABEL_MAX || (!isBeside && isUnclear) ? '' : text
    }
  }
  return ''
}

/** The text beside a field without a name of its own: before it, or after a box to tick. No other control is between. */
export function textBeside(field: Element, controls: string): string {
  const isTicked = field.matches('[type=checkbox], [type=radio]')
  return (
    (isTicked && textToward(field, 'nextSibling', controls)) || textToward(field, 'previousSibling', controls)
  )
}
