import type { MemoryItem } from '../../../shared/memory/item.ts'
import { asObject, numberOr } from '../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'
import { sameContent } from './stable-stringify.ts'
import { latestById, ownValue, type Stamped, sameEntries } from './stamps.ts'
import { deadIds, mergeTombstones, type Tombstone } from './tombstones.ts'

export const MEMORY_SCHEMA_VERSION = 1

/** The content of "items.json". Documents and their items are never changed in place. */
export interface MemoryDoc {
  version: number
  /** Only their ids have been checked. */
  items: MemoryItem[]
  stamps: Record<string, number>
  forgotten: Tombstone[]
}

export interface Merged<Doc> {
  doc: Doc
  /** The result differs from the first document. */
  changedA: boolean
  /** The result differs from the second document. */
  changedB: boolean
}

export const isId = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** The elements that have an id; the first of each id wins. */
export function itemsById(list: unknown): Map<string, MemoryItem> {
  const items = new Map<string, MemoryItem>()
  for (const element of listOf(list)) {
    const id = asObject(element)?.id
    if (isId(id) && !items.has(id)) items.set(id, element as MemoryItem)
  }
  return items
}

/** Reads a document from disk or from the bucket. The older form of the file is a bare list of items. */
export function coerceMemoryDoc(raw: unknown): MemoryDoc {
  const fields = asObject(raw) ?? { items: raw }
  const items = itemsById(fields.items)
  const stamps = Object.entries(asObject(fields.stamps) ?? {}).flatMap(([id, at]) =>
    items.has(id) && Number.isFinite(at) ? [[id, at as number] as const] : [],
  )
  const forgotten = objectsOf(fields.forgotten).flatMap(({ id, at }) =>
    isId(id) && Number.isFinite(at) ? [{ id, at: numberOr(at, 0) }] : [],
  )
  return {
    version: MEMORY_SCHEMA_VERSION,
    items: [...items.values()],
    stamps: Object.fromEntries(stamps),
    forgotten: mergeTombstones(forgotten, []),
  }
}

export const emptyMemoryDoc = (): MemoryDoc => coerceMemoryDoc(null)

export const memoryDocOf = (
  entries: Map<string, Stamped<MemoryItem>>,
  forgotten: Tombstone[],
): MemoryDoc => ({
  version: MEMORY_SCHEMA_VERSION,
  items: [...entries.values()].map(({ value }) => value),
  stamps: Object.fromEntries([...entries].map(([id, { at }]) => [id, at])),
  forgotten,
})

export const stampedItems = ({ items, stamps }: MemoryDoc, missing = 0): Map<string, Stamped<MemoryItem>> =>
  new Map(items.map((value) => [value.id, { at: ownValue(stamps, value.id) ?? missing, value }]))

export const sameMemoryDoc = (one: MemoryDoc, other: MemoryDoc): boolean =>
  sameEntries(stampedItems(one, -1), stampedItems(other, -1)) && sameContent(one.forgotten, other.forgotten)

/** Copies reach the same content in whatever order they are merged. */
export function mergeMemoryDocs(a: MemoryDoc, b: MemoryDoc): Merged<MemoryDoc> {
  const forgotten = mergeTombstones(a.forgotten, b.forgotten)
  const doc = memoryDocOf(latestById([...stampedItems(a), ...stampedItems(b)], deadIds(forgotten)), forgotten)
  return { doc, changedA: !sameMemoryDoc(doc, a), changedB: !sameMemoryDoc(doc, b) }
}
