import type { MemorySnapshot, MemoryWriteInput, MemoryWriteReply } from '../../../../shared/ipc/memory.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { sanitize } from '../../../../shared/memory/sanitize.ts'
import type { SyncHealth } from '../../../../shared/memory/sync-health.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { type Backing, MEMORY_KEY, type PageStorage } from './backing.ts'
import { storedItems } from './storage-backing.ts'

export const WRITE_DEADLINE_MS = 10_000

export type MemoryBridge = Pick<
  Window['jarnMemory'],
  'load' | 'write' | 'onChanged' | 'installIdentity' | 'slotState'
>

interface BridgeBackingDeps {
  bridge: MemoryBridge
  storage: PageStorage
  memoryEnabled(): boolean
  /** Another account's items have replaced the page's. */
  onScopeChanged(): void
  /** Memory was wiped, or an empty list has replaced the page's items. */
  onEmptied(isOtherScope: boolean): void
}

function changedFieldsOf(before: MemoryItem, after: MemoryItem): string[] {
  const names = Object.keys({ ...before, ...after }) as (keyof MemoryItem)[]
  return names.filter(
    (name) => before[name] !== after[name] && JSON.stringify(before[name]) !== JSON.stringify(after[name]),
  )
}

/** The page's copy of the main process's store. A write shows at once and is rolled back when it fails. */
export class BridgeBacking implements Backing {
  /** Settles when the first load has been adopted or has failed. */
  readonly ready: Promise<void>
  readonly dispose: () => void
  /** Empty before the first snapshot. */
  scope = ''
  syncHealth: SyncHealth | undefined
  readonly #deps: BridgeBackingDeps
  #items: MemoryItem[] = []
  /** The items without the writes that the store has not confirmed. */
  #confirmed: MemoryItem[] = []
  #revision = 0
  /** Undefined after this page's own wipe, whose time only a later snapshot tells. */
  #wipedAt: number | undefined
  #pending = Promise.resolve(true)
  /** Grows with every change of scope. Work that was queued under an older one is dropped. */
  #epoch = 0
  #writes = 0

  constructor(deps: BridgeBackingDeps) {
    this.#deps = deps
    this.dispose = deps.bridge.onChanged((snapshot) => this.#adopt(snapshot))
    this.ready = this.#load().catch(() =>
      console.warn(
        '[jarn-memory] the memory store did not load; recall runs on an empty cache until it does',
      ),
    )
  }

  items(): readonly MemoryItem[] {
    return this.#items
  }

  persisted(): Promise<boolean> {
    return this.#pending
  }

  /** Lists the changed fields, so that the write does not undo another window's change of the same item. */
  write(list: MemoryItem[], forgotten: string[]): boolean {
    const before = new Map(this.#items.map((item) => [item.id, item]))
    const changes = list.flatMap((item) => {
      const old = before.get(item.id)
      return old ? [[item.id, changedFieldsOf(old, item)] as const] : []
    })
    const items = structuredClone(list)
    const changedFields = changes.length > 0 && Object.fromEntries(changes)
    this.#queue(items, { items, ...presentFields({ forgotten, changedFields }) })
    return true
  }

  purge(): void {
    this.#wipedAt = undefined
    this.#queue([], { items: [], purge: true })
  }

  async #load(): Promise<void> {
    const snapshot = await this.#deps.bridge.load(this.#deps.memoryEnabled())
    // An event for another account may have arrived first.
    if (this.scope !== '' && this.scope !== snapshot.scope) return
    this.#adopt(snapshot)
    if (!snapshot.legacyImported) this.#importLegacyStore()
  }

  #adopt({ items, scope, revision, sync, wipedAt = 0 }: MemorySnapshot): void {
    if (scope === this.scope && revision < this.#revision) return
    const isOtherScope = scope !== this.scope
    if (isOtherScope) {
      if (this.scope !== '') this.#deps.onScopeChanged()
      this.scope = scope
      this.#epoch++
      this.#pending = Promise.resolve(true)
    }
    // Another machine's wipe leaves the items that it did not know, so the list alone does not show it.
    const wasWiped = !isOtherScope && wipedAt > (this.#wipedAt ?? wipedAt)
    if (wasWiped || (items.length === 0 && this.#confirmed.length > 0)) this.#deps.onEmptied(isOtherScope)
    this.#wipedAt = wipedAt
    this.#items = items
    this.#confirmed = items
    this.#revision = revision
    this.syncHealth = sync
  }

  /** The copy in page storage is removed afterwards: otherwise every further account would import it too. */
  #importLegacyStore(): void {
    const { storage } = this.#deps
    const known = new Set(this.#items.map(({ id }) => id))
    const rows = storedItems(storage)
      .flatMap((row) => sanitize(row) ?? [])
      .filter(({ id }) => !known.has(id))
    this.#queue([...this.#items, ...rows], { items: rows, legacy: true })
    if (storedItems(storage).length > 0)
      this.#pending.then((saved) => saved && storage.removeItem(MEMORY_KEY)).catch(() => {})
  }

  /** Shows `shown` at once and sends the input after the writes before it. */
  #queue(shown: MemoryItem[], input: MemoryWriteInput): void {
    const [scope, epoch, write] = [this.scope, this.#epoch, ++this.#writes]
    this.#items = shown
    this.#pending = this.#pending.then(async () => {
      const reply = epoch === this.#epoch ? await this.#send({ ...input, scope }, epoch) : null
      if (epoch !== this.#epoch) return false
      if (reply?.ok && reply.revision >= this.#revision) {
        this.#revision = reply.revision
        this.#confirmed = reply.items ?? shown
      }
      if (write === this.#writes) this.#items = this.#confirmed
      return reply?.ok === true
    })
  }

  /** Resolves to null when the write fails or misses its deadline. */
  #send(input: MemoryWriteInput, epoch: number): Promise<MemoryWriteReply | null> {
    const sent = this.#deps.bridge.write(input).catch(() => {
      console.warn('[jarn-memory] write to the memory store failed; this memory was not saved')
      return null
    })
    return settledWithin(sent, WRITE_DEADLINE_MS, null, () => {
      sent
        .then((reply) => (reply?.ok ? this.#resyncAfterLateWrite(epoch) : undefined))
        .catch(() => console.warn('[jarn-memory] reload after a late write failed'))
    })
  }

  /** Loads the store at a moment when none of this page's writes is under way. */
  async #resyncAfterLateWrite(epoch: number): Promise<void> {
    while (epoch === this.#epoch) {
      const writes = this.#writes
      await this.#pending
      const snapshot = await this.#deps.bridge.load(this.#deps.memoryEnabled())
      if (epoch === this.#epoch && writes === this.#writes) return this.#adopt(snapshot)
    }
  }
}
