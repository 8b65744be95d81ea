/*
 * Folds the list that a window sends into a new document while only reading the current one. Ids
 * to forget become tombstones, sent items are compared with their stored versions to get a value
 * and a stamp, and unsent items are carried over. Dead ids are taken out last, and the result is
 * then compared with both inputs.
 */
import type { MemoryWriteInput } from '../../../shared/ipc/memory.ts'
import type { MemoryItem } from '../../../shared/memory/item.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { listOf } from '../../../shared/util/present.ts'
import {
  isId,
  itemsById,
  type MemoryDoc,
  type Merged,
  memoryDocOf,
  sameMemoryDoc,
  stampedItems,
} from './memory-doc.ts'
import { sameContent } from './stable-stringify.ts'
import { hlcStamp, ownValue, type Stamped } from './stamps.ts'
import { deadIds, mergeTombstones } from './tombstones.ts'

/**
 * The id ties an item to its stamp and tombstone, so a field update must not change it. Assigning
 * `__proto__` to a plain object would set its prototype, not a field.
 */
const NEVER_WRITTEN = ['id', '__proto__', 'constructor', 'prototype']

function withFields(stored: MemoryItem, incoming: MemoryItem, fields: unknown[]): MemoryItem {
  const names = fields.filter(isId).filter((name) => !NEVER_WRITTEN.includes(name))
  if (names.length === 0) return stored
  const item: JsonObject = { ...stored }
  for (const name of names) {
    const value = ownValue<unknown>({ ...incoming }, name)
    // A listed field that the incoming item lacks was cleared by the window, so it is removed here
    // too.
    if (value === undefined) delete item[name]
    else item[name] = value
  }
  return item as unknown as MemoryItem
}

/** A use must not outrank a correction or an end that another machine gave the item meanwhile. */
const onlyUsed = (value: MemoryItem, held: MemoryItem) =>
  value.useCount !== held.useCount &&
  sameContent({ ...value, useCount: 0, lastUsedAt: 0 }, { ...held, useCount: 0, lastUsedAt: 0 })

/**
 * An unchanged value keeps its held entry, so sending a list again moves no stamp. With a held
 * stamp of 1000 and a clock at 5, a real change gets 1001, while a mere use stays at 1000.
 */
function stampedChange(value: MemoryItem, held: Stamped<MemoryItem> | undefined, now: number) {
  if (held && sameContent(value, held.value)) return held
  return { at: held && onlyUsed(value, held.value) ? held.at : hlcStamp(now, held?.at), value }
}

/**
 * Folds one window's write, which may be malformed, into the document. Only a tombstone removes an item. `changedB`
 * tells that the result differs from the list that the window sent.
 */
export function applyLocalWrite(current: MemoryDoc, write: MemoryWriteInput, now: number): Merged<MemoryDoc> {
  const tombstones = listOf(write.forgotten)
    .filter(isId)
    .map((id) => ({ id, at: now }))
  const forgotten = tombstones.length > 0 ? mergeTombstones(current.forgotten, tombstones) : current.forgotten
  // Items without a stamp count as changed now, so a change to one gets now + 1.
  const stored = stampedItems(current, now)
  const sent = itemsById(write.items)
  const changedFields = asObject(write.changedFields) ?? {}

  const entries = new Map<string, Stamped<MemoryItem>>()
  for (const [id, incoming] of sent) {
    const held = stored.get(id)
    const fields = ownValue(changedFields, id)
    const value = held && Array.isArray(fields) ? withFields(held.value, incoming, fields) : incoming
    entries.set(id, stampedChange(value, held, now))
  }
  for (const [id, held] of stored) if (!entries.has(id)) entries.set(id, held)
  // Runs after both loops, so an id that is sent and forgotten in one write stays out.
  for (const id of deadIds(forgotten)) entries.delete(id)

  const doc = memoryDocOf(entries, forgotten)
  const asSent = entries.size === sent.size && doc.items.every((item) => sameContent(item, sent.get(item.id)))
  return { doc, changedA: !sameMemoryDoc(doc, current), changedB: !asSent }
}
