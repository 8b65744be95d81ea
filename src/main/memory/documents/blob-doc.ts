import { asObject } from '../../../shared/util/json.ts'
import { MEMORY_SCHEMA_VERSION, type Merged } from './memory-doc.ts'
import { latestById, type Stamped, sameEntries } from './stamps.ts'
import { deadIds, type Tombstone, wipeTimeOf } from './tombstones.ts'

/** The content of a blob shard. Its ids share the tombstones of the scope's items. */
export interface BlobDoc {
  version: number
  entries: Record<string, Stamped>
}

export const blobDocOf = (entries: Iterable<readonly [string, Stamped]>): BlobDoc => ({
  version: MEMORY_SCHEMA_VERSION,
  entries: Object.fromEntries(entries),
})

export const emptyBlobDoc = (): BlobDoc => blobDocOf([])

export function coerceBlobDoc(raw: unknown): BlobDoc {
  return blobDocOf(
    Object.entries(asObject(asObject(raw)?.entries) ?? {}).flatMap(([id, entry]) => {
      const { at, value } = asObject(entry) ?? {}
      return Number.isFinite(at) ? [[id, { at: at as number, value }] as const] : []
    }),
  )
}

/** Entries from before the last wipe are dropped too: the machine that wiped may not have known their ids. */
export function mergeBlobDocs(a: BlobDoc, b: BlobDoc, forgotten: readonly Tombstone[]): Merged<BlobDoc> {
  const wipedAt = wipeTimeOf(forgotten) || Number.NEGATIVE_INFINITY
  const [ofA, ofB] = [new Map(Object.entries(a.entries)), new Map(Object.entries(b.entries))]
  const latest = latestById(
    [...ofA, ...ofB].filter(([, { at }]) => at > wipedAt),
    deadIds(forgotten),
  )
  return { doc: blobDocOf(latest), changedA: !sameEntries(latest, ofA), changedB: !sameEntries(latest, ofB) }
}
