import type { MemorySnapshot } from '../../../shared/ipc/memory.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { type BlobDoc, blobDocOf, coerceBlobDoc, emptyBlobDoc } from '../documents/blob-doc.ts'
import { coerceMemoryDoc, emptyMemoryDoc, type MemoryDoc } from '../documents/memory-doc.ts'
import type { Stamped } from '../documents/stamps.ts'
import { wipeTimeOf } from '../documents/tombstones.ts'
import { MEMORY_BUDGET_BYTES, planEviction } from './budget.ts'
import { type MemoryMeta, metaText, readMeta, type ShardMeta } from './meta.ts'
import { ScopeFolder } from './scope-folder.ts'
import { copyOf, ITEMS_SHARD, isBlobShard, META_FILE } from './shard-names.ts'

const MEMORY_FLUSH_MS = 1000

export interface MemoryStoreOptions {
  dir: string
  scope: string
  now?(): number
  budgetBytes?: number
  log?(line: string): void
}

/** What the sync downloaded is not dirty; every other change is. */
type Origin = 'local' | 'sync'

/**
 * The memory of one scope. A change takes effect in memory at once and marks its file. A file stays marked until a
 * flush has written or deleted it.
 */
export class MemoryStore {
  readonly scope: string
  readonly now: () => number
  readonly log: (line: string) => void
  readonly #budgetBytes: number
  readonly #folder: ScopeFolder
  readonly #meta: MemoryMeta
  #doc: MemoryDoc
  readonly #blobs = new Map<string, BlobDoc>()
  readonly #marked = new Map<string, 'write' | 'delete'>()
  /** All disk work, so that two writes never replace one file at the same time. */
  readonly #disk = createSerialQueue()
  /**
   * Runs a change of the items that is taken back when the disk refuses it. The sync reads and merges them here too, or
   * the bucket would bring back what was never saved.
   */
  readonly withItems = createSerialQueue()
  readonly #synced = createListeners<[shard: string]>('[jarn-memory] synced shards')
  #flushTimer: NodeJS.Timeout | undefined
  #closed = false

  /** Never throws: a missing or damaged folder opens empty. */
  constructor({ dir, scope, now = Date.now, budgetBytes, log = console.log }: MemoryStoreOptions) {
    this.scope = scope
    this.now = now
    this.log = log
    this.#budgetBytes = budgetBytes ?? MEMORY_BUDGET_BYTES
    this.#folder = new ScopeFolder(dir, log)
    this.#folder.removeTemporaries()
    this.#doc = coerceMemoryDoc(this.#folder.readJson(ITEMS_SHARD))
    this.#meta = readMeta(scope, this.#folder.readJson(META_FILE), this.#folder.files())
  }

  /** Calls the listener with each shard that the sync changed. Returns an unsubscribe function. */
  readonly onSynced = this.#synced.add

  snapshot(): MemorySnapshot {
    const { revision, legacyImported } = this.#meta
    const wipedAt = this.userModelWipedAt()
    return {
      items: this.#doc.items,
      revision,
      scope: this.scope,
      legacyImported,
      ...(wipedAt > 0 && { wipedAt }),
    }
  }

  /** A new object after every change. */
  currentDoc(): MemoryDoc {
    return this.#doc
  }

  isForgotten(id: string): boolean {
    return this.#doc.forgotten.some((tombstone) => tombstone.id === id)
  }

  userModelWipedAt(): number {
    return wipeTimeOf(this.#doc.forgotten)
  }

  /** The time for a change, which is after the last wipe even when this machine's clock is behind. */
  changeTime(): number {
    return Math.max(this.now(), this.userModelWipedAt() + 1)
  }

  replaceDoc(doc: MemoryDoc, origin: Origin): void {
    this.#doc = doc
    this.#meta.revision++
    this.#touch(ITEMS_SHARD, origin, 'write')
  }

  wipedServerGoals(): readonly string[] {
    return this.#meta.wipedServerGoals
  }

  setMeta(fields: Partial<Pick<MemoryMeta, 'legacyImported' | 'wipedServerGoals'>>): void {
    Object.assign(this.#meta, fields)
    this.#mark(META_FILE, 'write')
  }

  /** Reads the shard from disk on first use. */
  blobDoc(shard: string): BlobDoc {
    const doc = this.#blobs.get(shard) ?? coerceBlobDoc(this.#folder.readJson(shard))
    this.#blobs.set(shard, doc)
    return doc
  }

  replaceBlobDoc(shard: string, doc: BlobDoc, origin: Origin): void {
    this.#blobs.set(shard, doc)
    this.#touch(shard, origin, 'write')
  }

  putEntries(shard: string, entries: readonly (readonly [id: string, entry: Stamped])[]): void {
    this.replaceBlobDoc(
      shard,
      blobDocOf([...Object.entries(this.blobDoc(shard).entries), ...entries]),
      'local',
    )
  }

  readShardText(shard: string): string | null {
    return this.#marked.get(shard) === 'delete' ? null : this.#folder.readText(shard)
  }

  /** Writes a script's file without waiting for a flush. The shard is known at once, so a wipe meanwhile finds it. */
  putShardText(shard: string, text: string, origin: Origin): Promise<void> {
    this.#marked.delete(shard)
    this.#touch(shard, origin).bytes = Buffer.byteLength(text)
    return this.#disk(() => this.#folder.write(shard, text))
  }

  /** Deletes a shard's content. The shard stays known and dirty, so that the sync empties the bucket's copy. */
  clearShard(shard: string): void {
    if (isBlobShard(shard)) this.#blobs.set(shard, emptyBlobDoc())
    this.#touch(shard, 'local', 'delete').bytes = 0
  }

  /** Deletes the copies of damaged files, and whatever else is not a known shard. */
  clearStrayFiles(): void {
    const known = new Set([META_FILE, ...this.shards().flatMap((shard) => [shard, copyOf(shard)])])
    for (const { name } of this.#folder.files()) if (!known.has(name)) this.#mark(name, 'delete')
  }

  shards(): string[] {
    return [...this.#meta.shards.keys()]
  }

  shardMeta(shard: string): Readonly<ShardMeta> | undefined {
    return this.#meta.shards.get(shard)
  }

  dropShardMeta(shard: string): void {
    if (this.#meta.shards.delete(shard)) this.#mark(META_FILE, 'write')
  }

  /** Records that the bucket holds this revision of the shard. Returns false when the shard has changed since. */
  acknowledgeUpload(shard: string, revision: number, etag: string | null): boolean {
    const meta = this.#meta.shards.get(shard) ?? { updatedAt: this.now(), bytes: 0, revision: 0 }
    if (meta.revision !== revision) return false
    this.#meta.shards.set(shard, { ...meta, etag: etag ?? undefined, dirty: undefined })
    this.#mark(META_FILE, 'write')
    return true
  }

  /** Resolves when everything marked so far is on disk. Rejects with the first failure, which is retried later. */
  flush(): Promise<void> {
    clearTimeout(this.#flushTimer)
    this.#flushTimer = undefined
    return this.#disk(() => this.#flushNow())
  }

  /** Empties the scope without leaving tombstones. */
  async reset(): Promise<void> {
    await this.#disk(async () => {
      this.#marked.clear()
      this.#doc = emptyMemoryDoc()
      this.#blobs.clear()
      this.#meta.shards.clear()
      this.#meta.revision++
      await this.#folder.removeAll().catch((error) => {
        this.log(`[jarn-memory] folder not removed, will retry: ${messageOf(error)}`)
        this.clearStrayFiles()
      })
      this.#mark(META_FILE, 'write')
    })
    await this.flush().catch(() => {})
  }

  /** Makes a last attempt to write what is marked. */
  async close(): Promise<void> {
    this.#closed = true
    await this.flush().catch(() => {})
  }

  #touch(shard: string, origin: Origin, action?: 'write' | 'delete'): ShardMeta {
    const meta = this.#meta.shards.get(shard) ?? { updatedAt: 0, bytes: 0, revision: 0 }
    this.#meta.shards.set(shard, meta)
    meta.updatedAt = this.now()
    meta.revision++
    if (origin === 'local') meta.dirty = true
    if (action) this.#mark(shard, action)
    this.#mark(META_FILE, 'write')
    if (origin === 'sync') this.#synced.emit(shard)
    return meta
  }

  #mark(name: string, action: 'write' | 'delete'): void {
    this.#marked.set(name, action)
    if (this.#closed) return
    this.#flushTimer ??= setTimeout(() => this.flush().catch(() => {}), MEMORY_FLUSH_MS).unref()
  }

  async #flushNow(): Promise<void> {
    if (this.#marked.size === 0) return
    const due = [...this.#marked].filter(([name]) => name !== META_FILE)
    this.#marked.clear()
    const failures: unknown[] = []
    const attempt = (name: string, action: 'write' | 'delete', work: Promise<void>) =>
      work.catch((error) => {
        failures.push(error)
        this.#mark(name, this.#marked.get(name) ?? action)
        const what = name === META_FILE ? 'meta write' : `${action} of ${name}`
        this.log(`[jarn-memory] ${what} failed, will retry: ${messageOf(error)}`)
      })

    // Deletes come first: on a full disk they make room for the writes.
    for (const [name, action] of due)
      if (action === 'delete') await attempt(name, action, this.#folder.remove(name))
    for (const [name, action] of due)
      if (action === 'write') await attempt(name, action, this.#writeShard(name))
    await this.#enforceBudget()
    await attempt(META_FILE, 'write', this.#folder.write(META_FILE, metaText(this.#meta)))
    if (failures.length > 0) throw failures[0]
  }

  async #writeShard(shard: string): Promise<void> {
    const text = JSON.stringify(shard === ITEMS_SHARD ? this.#doc : this.blobDoc(shard))
    await this.#folder.write(shard, text)
    const meta = this.#meta.shards.get(shard)
    if (meta) meta.bytes = Buffer.byteLength(text)
  }

  async #enforceBudget(): Promise<void> {
    const { evicted, total } = planEviction(this.#folder.files(), this.#doc.items, this.#budgetBytes)
    for (const { name, bytes } of evicted) {
      await this.#folder.remove(name).catch(() => {})
      this.#meta.shards.delete(name)
      this.#blobs.delete(name)
      this.log(`[jarn-memory] over budget, evicted ${name} (${bytes} bytes)`)
    }
    if (total > this.#budgetBytes)
      this.log(`[jarn-memory] still over budget at ${total} bytes; nothing else is evictable`)
  }
}
