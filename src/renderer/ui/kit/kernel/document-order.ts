import { once, type Release } from './events.ts'

/** Whether `b` follows `a` in the document. */
export const isAfter = (a: Node, b: Node) =>
  (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0

export const inDocumentOrder = <Entry extends { el: Element }>(entries: Entry[]): Entry[] =>
  entries.toSorted((a, b) => (a.el === b.el ? 0 : isAfter(a.el, b.el) ? -1 : 1))

interface OrderEntry {
  key: string
  el: Element
}

/** Keeps the elements of a list's items in document order while they join, leave and move. */
export function createOrder<Entry extends OrderEntry>() {
  const entries = new Map<string, Entry>()
  let ordered: Entry[] = []

  const isCurrent = (connected: number) =>
    ordered.length === connected &&
    ordered.every(
      (entry, i) =>
        entries.get(entry.key) === entry &&
        entry.el.isConnected &&
        (i === 0 || isAfter(ordered[i - 1]!.el, entry.el)),
    )

  return {
    /** Adds an entry, in place of one with the same key, and returns its removal. */
    add(entry: Entry): Release {
      entries.set(entry.key, entry)
      return once(() => {
        if (entries.get(entry.key) === entry) entries.delete(entry.key)
      })
    },
    /** The entries whose elements are in the page. The same list until one joins, leaves or moves. */
    list(): readonly Entry[] {
      const connected = [...entries.values()].filter(({ el }) => el.isConnected)
      if (!isCurrent(connected.length)) ordered = inDocumentOrder(connected)
      return ordered
    },
    get: (key: string) => entries.get(key),
    size: () => entries.size,
  }
}
