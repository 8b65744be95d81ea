/*
 * Stores and reads the texts that live outside the items, choosing the shard by kind. Both
 * directions turn away unsafe ids and forgotten ones, so a deleted id can be neither refilled nor
 * read.
 */
import { textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { hlcStamp, ownValue } from '../documents/stamps.ts'
import type { MemoryStore } from './memory-store.ts'
import { episodeShard, isEpisodeShard, isSafeId, scriptShard, VOCAB_SHARD } from './shard-names.ts'

/** Stores a script's source, a vocabulary entry or, for any other kind, an episode. Returns whether it did. */
export async function writeBlob(
  store: MemoryStore,
  kind: unknown,
  id: unknown,
  body: unknown,
): Promise<boolean> {
  if (!isSafeId(id) || typeof body !== 'string' || store.isForgotten(id)) return false
  if (kind === 'script') {
    try {
      // A script is on disk when this returns true; the entries below are only changed in memory
      // and marked for a later flush.
      await store.putShardText(scriptShard(id), body, 'local')
      return true
    } catch (error) {
      store.log(`[jarn-memory] script write failed: ${messageOf(error)}`)
      return false
    }
  }
  const shard = kind === 'vocab' ? VOCAB_SHARD : episodeShard(store.now())
  // The time lies after the last user model wipe, even if this machine's clock is behind.
  const at = hlcStamp(store.changeTime(), ownValue(store.blobDoc(shard).entries, id)?.at)
  store.putEntries(shard, [[id, { at, value: body }]])
  return true
}

export function readBlob(store: MemoryStore, kind: unknown, id: unknown): string | null {
  if (!isSafeId(id) || store.isForgotten(id)) return null
  if (kind === 'script') return store.readShardText(scriptShard(id))
  const newestFirst =
    kind === 'vocab' ? [VOCAB_SHARD] : store.shards().filter(isEpisodeShard).sort().reverse()
  // An id may occur in several episode shards; the first text found, by descending shard name,
  // wins.
  for (const shard of newestFirst) {
    const body = textOr(ownValue(store.blobDoc(shard).entries, id)?.value, null)
    if (body !== null) return body
  }
  return null
}
