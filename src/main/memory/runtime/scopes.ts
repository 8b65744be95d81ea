import { join } from 'node:path'
import type { MemorySnapshot, UserModelView } from '../../../shared/ipc/memory.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { createSerialQueue } from '../../../shared/util/serial-queue.ts'
import type { IdleTime } from '../../lifecycle/poll.ts'
import { MemoryStore } from '../store/memory-store.ts'
import { ITEMS_SHARD, USER_MODEL_SHARD } from '../store/shard-names.ts'
import { moveIntoAccount } from '../store/sign-in-move.ts'
import { readUserModel } from '../store/user-model-shard.ts'
import { MemorySync } from '../sync/memory-sync.ts'
import type { StorageClient } from '../sync/storage-client.ts'

export interface ScopesDeps {
  /** Holds one folder for each scope. */
  root: string
  /** Must not wait for a token refresh: every request reads it. */
  signedInUserId(): Promise<string | undefined>
  /** Returns null when no backend is configured. */
  clientFor(userId: string): StorageClient | null
  /** The sync asks less often while the user is away. */
  power: IdleTime
  /** Sends the snapshot to every window but `writer`. */
  announceMemory(snapshot: MemorySnapshot, writer?: unknown): void
  announceUserModel(view: UserModelView): void
  log(line: string): void
}

/** A store and, for an account, its sync. */
export interface OpenScope {
  store: MemoryStore
  sync?: MemorySync
}

export const snapshotOf = ({ store, sync }: OpenScope): MemorySnapshot => ({
  ...store.snapshot(),
  ...(sync && { sync: sync.health() }),
})

export const userModelViewOf = ({ store }: OpenScope): UserModelView => ({
  ...readUserModel(store),
  scope: store.scope,
})

const folderNameOf = (scope: string) => encodeURIComponent(scope).replaceAll('.', '%2E')

export type Scopes = ReturnType<typeof createScopes>

/** Keeps the store of the signed-in account, or of the signed-out user, open. */
export function createScopes(deps: ScopesDeps) {
  const switches = createSerialQueue()
  const signIns = createListeners<[scope: string]>('[jarn-memory] sign-ins')
  let open: OpenScope | undefined
  let stopped = false

  const sessionScope = async () => (await deps.signedInUserId().catch(() => undefined)) ?? MEMORY_LOCAL_SCOPE
  const openStore = (scope: string) =>
    new MemoryStore({ dir: join(deps.root, folderNameOf(scope)), scope, log: deps.log })

  function announce(scope: OpenScope, writer?: unknown): void {
    if (scope === open) deps.announceMemory(snapshotOf(scope), writer)
  }

  function announceUserModel(scope: OpenScope): void {
    if (scope === open) deps.announceUserModel(userModelViewOf(scope))
  }

  async function takeSignedOutMemory(account: MemoryStore): Promise<void> {
    const signedOut = open?.store.scope === MEMORY_LOCAL_SCOPE ? open.store : openStore(MEMORY_LOCAL_SCOPE)
    try {
      await moveIntoAccount(account, signedOut)
    } catch (error) {
      await account.close()
      throw error
    } finally {
      if (signedOut !== open?.store) await signedOut.close()
    }
    signIns.emit(account.scope)
  }

  async function switchTo(name: string): Promise<OpenScope> {
    const store = openStore(name)
    const isAccount = name !== MEMORY_LOCAL_SCOPE
    if (isAccount) await takeSignedOutMemory(store)
    open?.sync?.stop()
    await open?.store.close()

    const client = isAccount && !stopped ? deps.clientFor(name) : null
    const scope: OpenScope = { store }
    if (client)
      scope.sync = new MemorySync({ store, client, power: deps.power, onHealth: () => announce(scope) })
    open = scope
    store.onSynced((shard) => {
      if (shard === ITEMS_SHARD) announce(scope)
      // The items' tombstones carry a wipe of the user model.
      if (shard === ITEMS_SHARD || shard === USER_MODEL_SHARD) announceUserModel(scope)
    })
    scope.sync?.start()
    announce(scope)
    announceUserModel(scope)
    return scope
  }

  return {
    sessionScope,
    announce,
    announceUserModel,
    /** Calls the listener at every switch into an account. Returns an unsubscribe function. */
    onSignedOutWorkMoved: signIns.add,
    isOpen: (scope: OpenScope) => scope === open,
    isStopped: () => stopped,
    catchUp: async () => open?.sync?.catchUp(),
    /** The session's scope, after a switch if it is not the open one. Rejects when that switch fails. */
    current: (): Promise<OpenScope> =>
      switches(async () => {
        const name = await sessionScope()
        return open?.store.scope === name ? open : switchTo(name)
      }),
    async stop(): Promise<void> {
      stopped = true
      open?.sync?.stop()
      await open?.store.close()
    },
  }
}
