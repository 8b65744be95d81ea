import { emptyBlobDoc, mergeBlobDocs } from '../documents/blob-doc.ts'
import { applyLocalWrite } from '../documents/local-write.ts'
import { deadIds, USER_MODEL_WIPE_ID, wipedServerGoalId } from '../documents/tombstones.ts'
import type { MemoryStore } from './memory-store.ts'
import { WIPED_SERVER_GOALS_MAX } from './meta.ts'
import { ITEMS_SHARD, isBlobShard, RESULT_CHECKS_SHARD, scriptIdOf } from './shard-names.ts'
import { serverGoalKeys } from './user-model-shard.ts'

function noteWipedServerGoals(store: MemoryStore, keys: readonly string[]): void {
  if (keys.length === 0) return
  const older = store.wipedServerGoals().filter((key) => !keys.includes(key))
  store.setMeta({ wipedServerGoals: [...older, ...new Set(keys)].slice(-WIPED_SERVER_GOALS_MAX) })
}

/** Forgets everything in the scope. The tombstones and the emptied shards carry the wipe to the other machines. */
export function wipeStore(store: MemoryStore): void {
  const shards = store.shards().filter((shard) => shard !== ITEMS_SHARD)
  const goalKeys = serverGoalKeys(store)
  // Result checks go by the wipe's time alone: their ids are tasks', which may be marked again.
  const entryIds = shards
    .filter((shard) => isBlobShard(shard) && shard !== RESULT_CHECKS_SHARD)
    .flatMap((shard) => Object.keys(store.blobDoc(shard).entries))
  const forgotten = [
    ...store.currentDoc().items.map(({ id }) => id),
    ...entryIds,
    ...shards.flatMap((shard) => scriptIdOf(shard) ?? []),
    ...goalKeys.map(wipedServerGoalId),
    USER_MODEL_WIPE_ID,
  ]
  noteWipedServerGoals(store, goalKeys)
  store.replaceDoc(applyLocalWrite(store.currentDoc(), { forgotten }, store.changeTime()).doc, 'local')
  for (const shard of shards) store.clearShard(shard)
  store.clearStrayFiles()
}

/** Removes the blob entries and script sources that a tombstone or a wipe covers. */
export function dropForgottenBlobs(store: MemoryStore): void {
  const { forgotten } = store.currentDoc()
  const dead = deadIds(forgotten)
  noteWipedServerGoals(store, serverGoalKeys(store, store.userModelWipedAt()))
  for (const shard of store.shards()) {
    if (isBlobShard(shard)) {
      const { doc, changedA } = mergeBlobDocs(store.blobDoc(shard), emptyBlobDoc(), forgotten)
      if (changedA) store.replaceBlobDoc(shard, doc, 'local')
    } else if (dead.has(scriptIdOf(shard) ?? '') && store.shardMeta(shard)?.bytes) store.clearShard(shard)
  }
}
