/*
 * Turns the name that a user typed or signed in with into one pinned memory row, unless the memory
 * already settles the matter. A sync waits for the cache, ends the current rows under the legacy
 * claim and reads the name and the install's identity. One of two builders then decides, and a
 * null draft saves nothing. The typed path only skips, while the sign-in path may also forget its
 * own id or schedule another sync. Those retries share one timer and one count, which a call from
 * outside resets.
 */
import type { InstallIdentity, SlotState, UserName } from '../../../../shared/ipc/memory.ts'
import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { isCurrent, type MemoryDraft } from '../../../../shared/memory/item.ts'
import { textHash } from '../../../../shared/memory/text-hash.ts'
import type { PageStorage } from '../store/backing.ts'
import type { MemoryBridge } from '../store/bridge-backing.ts'
import type { createForget } from '../store/forget.ts'
import type { MemoryCache } from '../store/memory-cache.ts'
import {
  currentNameRows,
  knownUserNameInfo,
  LEGACY_NAME_CLAIM,
  SIGN_IN_NAME_CLAIM,
  SIGN_IN_NAME_ID,
  TYPED_NAME_CLAIM,
} from './name-rows.ts'

/** Stands for the sign-in name's tombstone in a page without the bridge. */
export const NAME_SLOT_KEY = PAGE_KEYS.nameSlot.at
const LEGACY_NAME_MARKER_PREFIX = `${PAGE_KEYS.userNameMark.at}.`
export const NAME_RETRY_MS = 10_000
const NAME_RETRIES_MAX = 12

interface NameSyncDeps extends Pick<ReturnType<typeof createForget>, 'forget' | 'rewriteMemory'> {
  cache: MemoryCache
  bridge: MemoryBridge | undefined
  storage: PageStorage
  rememberDurably(draft: MemoryDraft): Promise<unknown>
  loadInstallIdentity(): Promise<InstallIdentity | null>
}

type ReadUserName = () => Promise<UserName | null>

/** Saves the name that the user typed in setup or, once for each account, the name of the sign-in. */
export function createNameSync(deps: NameSyncDeps) {
  const { cache, bridge, storage } = deps
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let retries = 0

  // Without the bridge, only the sign-in name can count as forgotten, and `reconciled` is true, so
  // such a page does not enter the retry.
  const slotState = async (id: string): Promise<SlotState> =>
    bridge?.slotState(id) ?? {
      forgotten: id === SIGN_IN_NAME_ID && !!storage.getItem(NAME_SLOT_KEY),
      reconciled: true,
    }
  const hasItem = (id: string) => cache.readMemoryRaw().some((item) => item.id === id)

  async function typedNameDraft(name: string, deviceId: string): Promise<MemoryDraft | null> {
    // The name is hashed in lower case, so "Ana" and "ana" on one device share an id, while
    // another name gets its own.
    const stableId = `user-name-typed:${deviceId || 'local'}:${textHash(name.toLowerCase())}`
    if (hasItem(stableId) || (await slotState(stableId)).forgotten) return null
    const items = cache.readMemory()
    const known = knownUserNameInfo(items, deviceId)
    // A name row under any other claim beats the setup form. A row from the sign-in does not block
    // a typed name.
    const saidInOwnWords = currentNameRows(items, deviceId).some(
      ({ claimKey }) => claimKey !== TYPED_NAME_CLAIM && claimKey !== SIGN_IN_NAME_CLAIM,
    )
    if (saidInOwnWords || (known?.told && known.name.toLowerCase() === name.toLowerCase())) return null
    const origin = {
      source: 'explicit',
      sourceLabel: 'You typed this in setup',
      claimKey: TYPED_NAME_CLAIM,
    } as const
    return { kind: 'fact', text: `Your name is ${name}.`, stableId, ...origin }
  }

  async function signInNameDraft(
    { name, userId }: UserName,
    deviceId: string,
    isOwned: () => boolean,
    read: ReadUserName,
  ): Promise<MemoryDraft | null> {
    const { forgotten, reconciled } = await slotState(SIGN_IN_NAME_ID)
    // Nothing is awaited after this ownership check, so it still holds when the forget below runs.
    if (forgotten || hasItem(SIGN_IN_NAME_ID) || !isOwned()) return null
    // Before the first sync, a forget on another machine would not be known here.
    if (!reconciled) {
      // The count rises only when no timer is pending: at most 12 retries, 10 seconds apart.
      if (retryTimer === undefined && retries++ < NAME_RETRIES_MAX)
        retryTimer = setTimeout(() => {
          // Cleared first, or the sync would find a timer pending and could not schedule the next
          // one.
          retryTimer = undefined
          void sync(read)
        }, NAME_RETRY_MS)
      return null
    }
    const items = cache.readMemory()
    const hadName =
      storage.getItem(LEGACY_NAME_MARKER_PREFIX + userId) ||
      items.some(({ claimKey }) => claimKey === LEGACY_NAME_CLAIM)
    if (hadName || currentNameRows(items, deviceId).length > 0) {
      deps.forget(SIGN_IN_NAME_ID)
      return null
    }
    const origin = { source: 'task', sourceLabel: 'From your sign-in', claimKey: SIGN_IN_NAME_CLAIM } as const
    return { kind: 'fact', text: `Your sign-in name is ${name}.`, stableId: SIGN_IN_NAME_ID, ...origin }
  }

  async function sync(read: ReadUserName): Promise<void> {
    try {
      await cache.memoryReady()
      if (!cache.memoryEnabled()) return
      // Taken before the slow reads and asked again before the write, so a draft is dropped if
      // ownership changed meanwhile.
      const isOwned = cache.memoryMutationOwnership()
      deps.rewriteMemory((item) =>
        item.claimKey === LEGACY_NAME_CLAIM && isCurrent(item) ? { ...item, validTo: Date.now() } : item,
      )
      const known = await read()
      const deviceId = (await deps.loadInstallIdentity())?.deviceId ?? ''
      // With the bridge, the device must be known and the name must belong to the account in
      // scope. Without it, an empty device id will do.
      if (!known || (bridge && (!deviceId || known.userId !== cache.memoryBridgeScope()))) return
      const draft = await (known.source === 'typed'
        ? typedNameDraft(known.name, deviceId)
        : signInNameDraft(known, deviceId, isOwned, read))
      if (draft && isOwned()) await deps.rememberDurably({ ...draft, deviceId, pinned: true })
    } catch {
      // The next start or sign-in tries again.
    }
  }

  // Gives the next sync the full count again. A sync already under way is left to finish.
  function cancelRetries(): void {
    clearTimeout(retryTimer)
    retryTimer = undefined
    retries = 0
  }

  return {
    cancelRetries,
    /** Never rejects. */
    syncUserNameFact(read: ReadUserName): Promise<void> {
      // A pending retry holds the earlier `read`, so it must not run after this one.
      cancelRetries()
      return sync(read)
    },
  }
}
