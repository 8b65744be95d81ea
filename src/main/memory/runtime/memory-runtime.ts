import type {
  ForgottenNote,
  MemorySnapshot,
  MemoryWriteInput,
  MemoryWriteReply,
  SlotState,
} from '../../../shared/ipc/memory.ts'
import { asMemoryRecords, isStatement, type MemoryItem } from '../../../shared/memory/item.ts'
import {
  type MemoryQuery,
  type RetrievedMemory,
  retrieveMemoryRecords,
} from '../../../shared/memory/retrieval.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { isStyleItem } from '../../../shared/memory/style-item.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import { readBlob, writeBlob } from '../store/blobs.ts'
import type { MemoryStore } from '../store/memory-store.ts'
import { markResultChecks, mentionedResults } from '../store/result-checks.ts'
import { createReflection, type ReflectionDeps } from './reflection.ts'
import { createScopes, type ScopesDeps, snapshotOf } from './scopes.ts'
import { createUserModelAccess } from './user-model.ts'
import { writeItems } from './write-items.ts'

export interface MemoryRuntimeDeps extends ScopesDeps, ReflectionDeps {
  /** Resolves to "" when it is unknown. */
  getDeviceId(): Promise<string>
  /** Called with the notes that the user had forgotten, once that is on disk. */
  onForgotten?(notes: ForgottenNote[]): unknown
}

export type MemoryRuntime = ReturnType<typeof createMemoryRuntime>

function forgottenBy(
  { items, purge }: MemoryWriteInput,
  before: readonly MemoryItem[],
  after: readonly MemoryItem[],
): ForgottenNote[] {
  const [known, kept] = [before, after].map((list) => new Set(list.map(({ id }) => id)))
  // Whoever has the whole memory erased has the other stores delete theirs too.
  if (purge === true) return []
  // A write that adds an item removes others only to make room for it.
  if (asMemoryRecords(items ?? []).some(({ id }) => !known!.has(id))) return []
  // "Keep answers brief." tells nothing about the user, and many asks speak of answers.
  const isFact = (item: MemoryItem) => isStatement(item) && !isStyleItem(item)
  return asMemoryRecords(before)
    .filter((item) => !kept!.has(item.id) && isFact(item))
    .map(({ id, text }) => ({ id, text }))
}

/** The owner of the saved memory. Nothing is opened before the first request. */
export function createMemoryRuntime(deps: MemoryRuntimeDeps) {
  const { log } = deps
  const scopes = createScopes(deps)
  const enqueue = createSerialQueue()
  /** The windows' memory switch, which also governs learning. Undefined until a window reports it. */
  let preference: boolean | undefined
  let authEpoch = 0

  const isEnabled = () => preference !== false
  const afterQueuedWrites = () => enqueue(scopes.current)

  /** Null while memory is off, and when the account changed during the wait. */
  async function retrievalStore(): Promise<MemoryStore | null> {
    if (!isEnabled() || scopes.isStopped()) return null
    const epoch = authEpoch
    const scope = await afterQueuedWrites()
    const sameAccount = (await scopes.sessionScope()) === scope.store.scope && epoch === authEpoch
    return sameAccount && scopes.isOpen(scope) && isEnabled() && !scopes.isStopped() ? scope.store : null
  }

  async function applyWrite(input: MemoryWriteInput, writer: unknown): Promise<MemoryWriteReply> {
    let store: MemoryStore | undefined
    try {
      const scope = await scopes.current()
      store = scope.store
      if ((input.scope ?? store.scope) === store.scope) {
        const before = store.snapshot().items
        const { reply, changed } = await writeItems(store, input)
        const forgotten = forgottenBy(input, before, store.snapshot().items)
        if (forgotten.length > 0) deps.onForgotten?.(forgotten)
        if (changed) scopes.announce(scope, writer)
        if (input.purge === true) scopes.announceUserModel(scope)
        scope.sync?.noteLocalWrite()
        return reply
      }
    } catch (error) {
      log(`[jarn-memory] write failed: ${messageOf(error)}`)
    }
    return { ok: false, revision: store?.snapshot().revision ?? 0 }
  }

  /** Runs a change of a blob shard and resolves to true once it is on disk. */
  async function changeBlobs(what: string, change: (store: MemoryStore) => boolean | Promise<boolean>) {
    try {
      const { store, sync } = await scopes.current()
      if (!(await change(store))) return false
      await store.flush()
      sync?.noteLocalWrite()
      return true
    } catch (error) {
      log(`[jarn-memory] ${what} write failed: ${messageOf(error)}`)
      return false
    }
  }

  return {
    userModel: createUserModelAccess({ scopes, enqueue, learningEnabled: isEnabled, log }),
    reflect: createReflection(deps, scopes, isEnabled),
    onSignedOutWorkMoved: scopes.onSignedOutWorkMoved,
    /** Waits a moment for what the account's other computers have saved, unless that was read lately. */
    catchUp: scopes.catchUp,
    stop: scopes.stop,

    async onAuthChanged(signedIn: boolean): Promise<void> {
      // With true, it may be the same account as before: the start of Jarn reports the stored session so.
      if (!signedIn) authEpoch++
      await scopes.current()
    },

    /** Whether the user lets Jarn remember. */
    isEnabled,

    setEnabled(enabled: boolean): void {
      preference = enabled
    },

    /** Sets the memory switch unless it has been set. */
    offerEnabled(enabled: boolean): void {
      preference ??= enabled
    },

    snapshot: async (): Promise<MemorySnapshot> => snapshotOf(await afterQueuedWrites()),

    /** Null while memory is off. */
    scope: async () => (await retrievalStore())?.scope ?? null,

    /** What a slow job compares before and after its work. Null while memory is off. */
    async state() {
      const store = await retrievalStore()
      return store && { scope: store.scope, wipedAt: store.userModelWipedAt() }
    },

    /** Never rejects. Every window but `writer` is told of the change. */
    write: (input: MemoryWriteInput, writer?: unknown) => enqueue(() => applyWrite(input, writer)),

    /** Finds nothing while memory is off or when the current scope is not the expected one. */
    async retrieve(query: MemoryQuery, expectedScope: string | null): Promise<RetrievedMemory[]> {
      const device = expectedScope === MEMORY_LOCAL_SCOPE ? {} : { deviceId: await deps.getDeviceId() }
      const store = await retrievalStore()
      if (store?.scope !== expectedScope) return []
      return retrieveMemoryRecords(asMemoryRecords(store.snapshot().items), { ...query, ...device })
    },

    writeBlob: (kind: unknown, id: unknown, body: unknown) =>
      changeBlobs('blob', (store) => writeBlob(store, kind, id, body)),
    readBlob: async (kind: unknown, id: unknown) => readBlob((await scopes.current()).store, kind, id),

    async slotState(id: string): Promise<SlotState> {
      const { store, sync } = await scopes.current()
      return { forgotten: store.isForgotten(id), reconciled: sync?.hasReconciled() ?? false }
    },

    /** Records whether the user was told of these background tasks' results. Resolves to whether that is new. */
    mark: (taskIds: readonly string[], mentioned: boolean) =>
      changeBlobs('result-check', (store) => markResultChecks(store, taskIds, mentioned)),
    mentioned: async () => mentionedResults((await scopes.current()).store),
  }
}
