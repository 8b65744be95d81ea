import { allEntries } from '../../../shared/user-model/fold.ts'
import { mergeMemoryDocs } from '../documents/memory-doc.ts'
import { hlcStamp, ownValue } from '../documents/stamps.ts'
import { isWipeMarker } from '../documents/tombstones.ts'
import type { MemoryStore } from './memory-store.ts'
import { isBlobShard, scriptIdOf, USER_MODEL_SHARD } from './shard-names.ts'
import { putUserModelEntries, readUserModel } from './user-model-shard.ts'

// What moves is stamped with the time of the move, so that an earlier wipe of the account does not cover it.

function absorbUserModel(account: MemoryStore, signedOut: MemoryStore): boolean {
  const afterWipe = account.userModelWipedAt() + 1
  const entries = allEntries(readUserModel(signedOut, { all: true })).map((entry) => ({
    ...entry,
    updatedAt: Math.max(entry.updatedAt, afterWipe),
  }))
  if (entries.length > 0) putUserModelEntries(account, entries)
  return entries.length > 0
}

async function absorbShard(account: MemoryStore, signedOut: MemoryStore, shard: string): Promise<boolean> {
  if (shard === USER_MODEL_SHARD) return absorbUserModel(account, signedOut)
  if (isBlobShard(shard)) {
    const held = account.blobDoc(shard).entries
    const entries = Object.entries(signedOut.blobDoc(shard).entries).map(
      ([id, { value }]) =>
        [id, { at: hlcStamp(account.changeTime(), ownValue(held, id)?.at), value }] as const,
    )
    if (entries.length > 0) account.putEntries(shard, entries)
    return entries.length > 0
  }
  const source = scriptIdOf(shard) && signedOut.readShardText(shard)
  if (source) await account.putShardText(shard, source, 'local')
  return Boolean(source)
}

/** Moves what was saved while signed out into the account. It is deleted only once the account's copy is on disk. */
export async function moveIntoAccount(account: MemoryStore, signedOut: MemoryStore): Promise<void> {
  // Waits for a script that is still being written.
  await signedOut.flush().catch(() => {})
  let moved = false
  for (const shard of signedOut.shards()) moved = (await absorbShard(account, signedOut, shard)) || moved

  const doc = signedOut.currentDoc()
  // A wipe while signed out must not wipe the account.
  const forgotten = doc.forgotten.filter(({ id }) => !isWipeMarker(id))
  if (!moved && doc.items.length === 0 && forgotten.length === 0) return
  account.replaceDoc(mergeMemoryDocs(account.currentDoc(), { ...doc, forgotten }).doc, 'local')
  await account.flush()
  await signedOut.reset()
}
