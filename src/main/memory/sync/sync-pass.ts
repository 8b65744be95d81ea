import { asObject, parseJson } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listOf } from '../../../shared/util/present.ts'
import { coerceBlobDoc, mergeBlobDocs } from '../documents/blob-doc.ts'
import { coerceMemoryDoc, isId, mergeMemoryDocs } from '../documents/memory-doc.ts'
import type { MemoryStore } from '../store/memory-store.ts'
import { ITEMS_SHARD, isBlobShard, META_FILE, scriptIdOf } from '../store/shard-names.ts'
import { dropForgottenBlobs } from '../store/wiping.ts'
import type { StorageClient, StorageReply } from './storage-client.ts'

const JSON_TYPE = 'application/json'
const SCRIPT_TYPE = 'text/plain'

export interface PassDeps {
  /** Its scope is the user's folder in the bucket. */
  store: MemoryStore
  client: StorageClient
  counts: { downloads: number; uploads: number }
  /** A shard changed during its upload. */
  needsAnotherPass(): void
  /** `what` is a shard's name, "meta read" or "meta write". */
  noteFailure(what: string, message: string): void
}

/** A JSON shard as the pass sees it. */
interface Document {
  read(): object
  isEmpty(): boolean
  /** Merges the bucket's copy into the store. Returns whether that copy differs from the result. */
  merge(remote: unknown): boolean
}

function expectOk(reply: StorageReply): StorageReply {
  if (reply.status >= 300) throw new Error(`status ${reply.status}`)
  return reply
}

const itemsDocument = (store: MemoryStore): Document => ({
  read: () => store.currentDoc(),
  isEmpty: () => store.currentDoc().items.length + store.currentDoc().forgotten.length === 0,
  merge(remote) {
    const { doc, changedA, changedB } = mergeMemoryDocs(store.currentDoc(), coerceMemoryDoc(remote))
    if (changedA) store.replaceDoc(doc, 'sync')
    return changedB
  },
})

const blobDocument = (store: MemoryStore, shard: string): Document => ({
  read: () => store.blobDoc(shard),
  isEmpty: () => Object.keys(store.blobDoc(shard).entries).length === 0,
  merge(remote) {
    const { forgotten } = store.currentDoc()
    const { doc, changedA, changedB } = mergeBlobDocs(store.blobDoc(shard), coerceBlobDoc(remote), forgotten)
    if (changedA) store.replaceBlobDoc(shard, doc, 'sync')
    return changedB
  },
})

/** Brings the store and the bucket to the same content. A shard that fails does not stop the others. */
export async function reconcileOnce({ store, client, counts, needsAnotherPass, noteFailure }: PassDeps) {
  const pathOf = (name: string) => `${store.scope}/${name}`
  const revisionOf = (shard: string) => store.shardMeta(shard)?.revision ?? 0
  let failed = false

  async function step<Result>(what: string, work: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await work()
    } catch (error) {
      failed = true
      noteFailure(what, messageOf(error))
      return undefined
    }
  }

  /** Resolves to null when the bucket has no list yet. */
  async function remoteShards(): Promise<string[] | null> {
    const reply = await client.get(pathOf(META_FILE))
    if (reply.status === 404) return null
    return listOf(asObject(JSON.parse(expectOk(reply).body))?.shards).filter(isId)
  }

  /** Resolves to null when the bucket does not have the shard. */
  async function probe(shard: string): Promise<StorageReply | null> {
    const reply = await client.head(pathOf(shard))
    return reply.status === 404 ? null : expectOk(reply)
  }

  async function download(shard: string): Promise<StorageReply> {
    const reply = expectOk(await client.get(pathOf(shard)))
    counts.downloads++
    return reply
  }

  /** The body must have been read together with the revision. */
  async function upload(
    shard: string,
    body: string,
    contentType: string,
    revision = revisionOf(shard),
  ): Promise<void> {
    const { etag } = expectOk(await client.put(pathOf(shard), body, contentType))
    counts.uploads++
    if (!store.acknowledgeUpload(shard, revision, etag)) needsAnotherPass()
  }

  async function reconcileDocument(shard: string, local: Document): Promise<void> {
    async function uploadLocal(): Promise<void> {
      const read = () => [JSON.stringify(local.read()), revisionOf(shard)] as const
      const [body, revision] = await store.withItems(read)
      await upload(shard, body, JSON_TYPE, revision)
    }
    const remote = await probe(shard)
    if (!remote) return local.isEmpty() ? undefined : uploadLocal()
    const known = store.shardMeta(shard)
    if (remote.etag !== null && remote.etag === known?.etag) return known.dirty && uploadLocal()
    const { body, etag } = await download(shard)
    const remoteDiffers = await store.withItems(() => {
      const differs = local.merge(parseJson(body))
      if (!differs) store.acknowledgeUpload(shard, revisionOf(shard), etag)
      return differs
    })
    if (remoteDiffers) await uploadLocal()
  }

  /** A script never changes under its id, so only a missing side is filled, and a forgotten one is emptied. */
  async function reconcileScript(shard: string, id: string): Promise<void> {
    const remote = await probe(shard)
    if (store.isForgotten(id)) {
      if (remote) await upload(shard, '', SCRIPT_TYPE)
      return store.dropShardMeta(shard)
    }
    const source = store.readShardText(shard)
    if (!remote) return source === null ? undefined : upload(shard, source, SCRIPT_TYPE)
    if (source === null) {
      const { body } = await download(shard)
      if (!body || store.isForgotten(id)) return
      await store.putShardText(shard, body, 'sync').catch((error) => {
        store.log(`[jarn-memory] script from sync not saved, will fetch again: ${messageOf(error)}`)
      })
    }
    if (remote.etag !== store.shardMeta(shard)?.etag)
      store.acknowledgeUpload(shard, revisionOf(shard), remote.etag)
  }

  const list = await step('meta read', remoteShards)
  if (list === undefined) return
  await step(ITEMS_SHARD, () => reconcileDocument(ITEMS_SHARD, itemsDocument(store)))
  dropForgottenBlobs(store)
  // A name from the bucket becomes a path only when it has the exact form of a shard.
  for (const shard of new Set([...store.shards(), ...(list ?? [])])) {
    const scriptId = scriptIdOf(shard)
    if (scriptId) await step(shard, () => reconcileScript(shard, scriptId))
    else if (isBlobShard(shard)) await step(shard, () => reconcileDocument(shard, blobDocument(store, shard)))
  }
  const shards = store.shards()
  if (failed || list?.toSorted().join() === shards.toSorted().join()) return
  const meta = JSON.stringify({ version: 1, shards, updatedAt: store.now() })
  await step('meta write', async () => expectOk(await client.put(pathOf(META_FILE), meta, JSON_TYPE)))
}
