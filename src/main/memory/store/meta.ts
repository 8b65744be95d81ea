import { asObject, numberOr } from '../../../shared/util/json.ts'
import { listOf } from '../../../shared/util/present.ts'
import { isId, MEMORY_SCHEMA_VERSION } from '../documents/memory-doc.ts'
import type { FolderFile } from './scope-folder.ts'
import { isShard } from './shard-names.ts'

export const WIPED_SERVER_GOALS_MAX = 20

export interface ShardMeta {
  updatedAt: number
  bytes: number
  /** Of the bucket's copy that was last uploaded or merged. */
  etag?: string
  /** The bucket has not acknowledged a local change. */
  dirty?: true
  /** Grows with every change, so that the sync notices one that happened during an upload. */
  revision: number
}

export interface MemoryMeta {
  scope: string
  revision: number
  legacyImported: boolean
  /** The keys of the imported goals that a wipe removed, newest last. */
  wipedServerGoals: string[]
  shards: Map<string, ShardMeta>
}

/**
 * Reads "meta.json" and adds the shards on disk that it lacks. Stored etags are not read: after a crash or a damaged
 * shard they would describe content that this machine does not have, and the next upload would overwrite it.
 */
export function readMeta(scope: string, raw: unknown, files: readonly FolderFile[]): MemoryMeta {
  const stored = asObject(raw) ?? {}
  const shards = new Map<string, ShardMeta>()
  for (const [name, value] of Object.entries(asObject(stored.shards) ?? {})) {
    const { updatedAt, dirty, revision } = asObject(value) ?? {}
    if (isShard(name) && typeof updatedAt === 'number')
      shards.set(name, {
        updatedAt,
        bytes: 0,
        revision: numberOr(revision, 0),
        ...(dirty === true && { dirty }),
      })
  }
  for (const { name, bytes, mtimeMs } of files.filter((file) => isShard(file.name)))
    shards.set(name, { updatedAt: mtimeMs, revision: 0, ...shards.get(name), bytes })
  return {
    scope,
    revision: numberOr(stored.revision, 0),
    legacyImported: stored.legacyImported === true,
    wipedServerGoals: listOf(stored.wipedServerGoals).filter(isId).slice(-WIPED_SERVER_GOALS_MAX),
    shards,
  }
}

export function metaText({ shards, wipedServerGoals, ...rest }: MemoryMeta): string {
  return JSON.stringify({
    version: MEMORY_SCHEMA_VERSION,
    ...rest,
    ...(wipedServerGoals.length > 0 && { wipedServerGoals }),
    shards: Object.fromEntries(shards),
    bytes: [...shards.values()].reduce((sum, { bytes }) => sum + bytes, 0),
  })
}
