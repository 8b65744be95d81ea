/*
 * Checks the merge rules of the memory and blob documents. A property test builds random copies
 * through local writes and merges them in several orders; the other tests use fixed clocks, so
 * that the winning stamp can be worked out by hand.
 */
import fc from 'fast-check'
import { expect, it } from 'vitest'
import { memoryItem } from '../../../shared/memory/item.testing.ts'
import { blobDocOf, mergeBlobDocs } from './blob-doc.ts'
import { applyLocalWrite } from './local-write.ts'
import {
  coerceMemoryDoc,
  emptyMemoryDoc,
  type MemoryDoc,
  mergeMemoryDocs,
  sameMemoryDoc,
} from './memory-doc.ts'
import { USER_MODEL_WIPE_ID } from './tombstones.ts'

/**
 * So few ids make the copies collide often. The last two also exist on every plain object's
 * prototype, so a lookup that is not limited to own keys would find them in an empty record.
 */
const id = fc.constantFrom('a', 'b', 'c', 'constructor', '__proto__')
const write = fc.record({
  saved: fc.array(fc.tuple(id, fc.constantFrom('x', 'y')), { maxLength: 3 }),
  forgotten: fc.array(id, { maxLength: 1 }),
  now: fc.integer({ min: 1, max: 4 }),
})
/** One machine's document after some writes on a coarse clock, as it is read back from JSON. */
const copy = fc.array(write, { maxLength: 4 }).map((writes) => {
  // Each write builds on the document before it, and `now` may go backwards from one write to the
  // next.
  const doc = writes.reduce((held, { saved, forgotten, now }) => {
    const items = saved.map(([id, text]) => memoryItem(text, { id }))
    return applyLocalWrite(held, { items, forgotten }, now).doc
  }, emptyMemoryDoc())
  return coerceMemoryDoc(JSON.parse(JSON.stringify(doc)))
})
const merge = (a: MemoryDoc, b: MemoryDoc) => mergeMemoryDocs(a, b).doc

it('converges in any order of merges, and keeps forgotten ids out', () => {
  fc.assert(
    fc.property(copy, copy, copy, (a, b, c) => {
      const all = merge(merge(a, b), c)
      // Here `c` goes in twice, so merging the same copy again must not matter either.
      expect(sameMemoryDoc(all, merge(merge(c, a), merge(b, c)))).toBe(true)
      expect(mergeMemoryDocs(all, merge(c, merge(b, a)))).toMatchObject({ changedA: false, changedB: false })
      const dead = [a, b, c].flatMap(({ forgotten }) => forgotten.map(({ id }) => id))
      const saved = [a, b, c].flatMap(({ items }) => items.map(({ id }) => id))
      // Compared as sets, because the order of items follows the order of the merge.
      expect(new Set(all.items.map(({ id }) => id))).toEqual(
        new Set(saved.filter((id) => !dead.includes(id))),
      )
    }),
  )
})

it('lets a later change win when its machine has the slower clock', () => {
  const first = applyLocalWrite(emptyMemoryDoc(), { items: [memoryItem('z', { id: 'a' })] }, 1000).doc
  // The clock says 5 but the held stamp is 1000, so this change gets 1001 and outranks the first.
  const second = applyLocalWrite(first, { items: [memoryItem('later', { id: 'a' })] }, 5).doc
  expect(merge(first, second).items).toMatchObject([{ text: 'later' }])
})

it('keeps a correction when another machine used the old value after it', () => {
  const old = memoryItem('I like tea', { id: 'a' })
  const both = applyLocalWrite(emptyMemoryDoc(), { items: [old] }, 1).doc
  const corrected = applyLocalWrite(both, { items: [{ ...old, validTo: 10, supersededBy: 'b' }] }, 10).doc
  // Only the use fields differ, so this copy keeps stamp 1 although it was written at 20. The
  // correction has stamp 10 and wins on both sides.
  const used = applyLocalWrite(both, { items: [{ ...old, lastUsedAt: 20, useCount: 1 }] }, 20).doc
  for (const doc of [merge(corrected, used), merge(used, corrected)])
    expect(doc.items).toMatchObject([{ supersededBy: 'b' }])
})

it('writes only the listed fields, keeps unlisted items and tells the window to adopt the result', () => {
  const stored = coerceMemoryDoc([
    memoryItem('new text', { id: 'a', staleAt: 1 }),
    memoryItem('other'),
    { id: '' },
  ])
  // The text is out of date but not listed, so the stored text stays. `staleAt` is listed and
  // missing here, so it is removed.
  const stale = memoryItem('old text', { id: 'a', useCount: 3 })
  const result = applyLocalWrite(stored, { items: [stale], changedFields: { a: ['useCount', 'staleAt'] } }, 9)
  expect(result.doc.items).toEqual([memoryItem('new text', { id: 'a', useCount: 3 }), memoryItem('other')])
  expect(result).toMatchObject({ changedA: true, changedB: true })
  // Once the window sends back what it adopted, nothing differs on either side and the exchange
  // ends.
  expect(applyLocalWrite(result.doc, { items: result.doc.items }, 20)).toMatchObject({
    changedA: false,
    changedB: false,
  })
})

it('drops blob entries that are forgotten or older than the last wipe', () => {
  const entry = (id: string, at: number) => [id, { at, value: id }] as const
  const forgotten = [
    { id: USER_MODEL_WIPE_ID, at: 10 },
    { id: 'forgotten', at: 11 },
  ]
  // The wipe is at 10, so `old` with stamp 10 goes, since an entry must be later than the wipe.
  // `forgotten` goes despite its stamp of 50, because a tombstone beats any stamp.
  const merged = mergeBlobDocs(
    blobDocOf([entry('kept', 11)]),
    blobDocOf([entry('old', 10), entry('forgotten', 50)]),
    forgotten,
  )
  expect(merged).toEqual({ doc: blobDocOf([entry('kept', 11)]), changedA: false, changedB: true })
})
