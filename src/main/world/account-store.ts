import { messageOf } from '../../shared/util/message-of.ts'
import { type FactStore, openFactStore } from './store/fact-store.ts'

const HISTORY_HORIZON_MS = 30 * 86_400_000

export interface AccountStoreDeps {
  /** The folder of all accounts' databases. */
  dir: string
  account(): Promise<string | undefined>
  /** When the account's memory was last wiped; 0 for never. */
  wipedAt(account: string): Promise<number>
}

interface Listeners {
  onOpened(): void
  onClosed(): void
}

/** Keeps the signed-in account's store open, and no other. */
export function createAccountStore(deps: AccountStoreDeps, now: () => number, listeners: Listeners) {
  /** Undefined until the account has been asked for; empty while signed out. */
  let key: string | undefined
  let store: FactStore | undefined
  let appliedWipe = 0
  let syncing: Promise<void> | undefined
  let epoch = 0

  /** Returns null without a store and when the store fails. */
  function withStore<Result>(use: (store: FactStore) => Result): Result | null {
    try {
      return store ? use(store) : null
    } catch (error) {
      console.warn(`[jarn-world] the store failed: ${messageOf(error)}`)
      return null
    }
  }

  function close(): void {
    listeners.onClosed()
    withStore((open) => open.close())
    store = undefined
    appliedWipe = 0
  }

  function open(account: string): void {
    try {
      store = openFactStore(deps.dir, account)
      store.prune(now() - HISTORY_HORIZON_MS)
      listeners.onOpened()
    } catch (error) {
      console.warn(`[jarn-world] the store could not be opened: ${messageOf(error)}`)
      close()
    }
  }

  /** A deletion that fails is tried again at the next sync. */
  function applyWipe(account: string, wipedAt: number): void {
    if (account !== key || wipedAt <= appliedWipe) return
    withStore((open) => {
      open.forgetLearned(wipedAt)
      appliedWipe = wipedAt
    })
  }

  async function follow(own: number): Promise<void> {
    const account = (await deps.account().catch(() => '')) ?? ''
    const wipedAt = account ? await deps.wipedAt(account).catch(() => 0) : 0
    if (own !== epoch) return
    syncing = undefined
    if (account !== key) {
      close()
      key = account
      if (account) open(account)
    }
    applyWipe(account, wipedAt)
  }

  return {
    withStore,
    applyWipe,
    store: () => store,
    /** The account whose store is open. */
    account: () => (store ? key : undefined),

    sync(): Promise<void> {
      syncing ??= follow(epoch)
      return syncing
    },

    /** Closes the store at once. A sync that is under way may have read the earlier account, and opens nothing. */
    release(): void {
      epoch++
      syncing = undefined
      key = undefined
      close()
    },
  }
}
