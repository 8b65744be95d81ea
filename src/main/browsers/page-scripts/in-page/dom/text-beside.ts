import { oneLine } from '../../../../../shared/util/one-line.ts'

const LEVELS = 4
/** A longer text is a paragraph and names no field. */
const LABEL_MAX = 60

function textToward(field: Element, side: 'previousSibling' | 'nextSibling', controls: string): string {
  let at: Element | null = field
  for (let level = 0; at && level < LEVELS; level++, at = at.parentElement) {
    for (let node = at[side]; node; node = node[side]) {
      if (node instanceof HTMLElement) {
        if (node.matches(controls) || node.querySelector(controls)) return ''
        if (node.getClientRects().length === 0) continue
      } else if (!(node instanceof Text)) continue
      // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not name a field.
      const text = oneLine(node instanceof Text ? node.data : node.innerText)
      if (text) return text.length > LABEL_MAX ? '' : text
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
