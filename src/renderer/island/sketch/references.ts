import { isElement } from '../../../shared/answers/show/components.ts'
import { cellText } from '../../../shared/answers/visuals/fields.ts'
import type { JsonObject } from '../../../shared/util/json.ts'

interface Named {
  kind: string
  label: string
}

/** The props of the first elements in a list, whatever components they call. */
export const propsOfElements = (nodes: unknown[], limit: number): JsonObject[] =>
  nodes
    .filter(isElement)
    .slice(0, limit)
    .map(({ props }) => props)

export const namedOf = ({ kind, label }: JsonObject): Named => ({
  kind: cellText(kind),
  label: cellText(label),
})

/** The position of the item that an index, a label, a kind or a part of a label names; -1 for none. */
function refIndex(value: unknown, items: Named[]): number {
  if (typeof value === 'number') return Math.round(value)
  const word = cellText(value).toLowerCase()
  if (!word) return -1
  if (/^\d+$/.test(word)) return Number(word)
  const matches = [
    items.findIndex(({ label }) => label.toLowerCase() === word),
    items.findIndex(({ kind }) => kind.toLowerCase() === word),
    items.findIndex(({ label }) => label.toLowerCase().includes(word)),
  ]
  return matches.find((index) => index >= 0) ?? -1
}

/** Reads links or messages, and drops those whose ends name no item. */
export function connectionsOf(nodes: unknown[], limit: number, items: Named[]) {
  return propsOfElements(nodes, limit)
    .map(({ from, to, label, note, style, hot }) => ({
      from: refIndex(from, items),
      to: refIndex(to, items),
      label: cellText(label),
      note: cellText(note),
      style,
      hot: hot === true,
    }))
    .filter(({ from, to }) => items[from] && items[to])
}
