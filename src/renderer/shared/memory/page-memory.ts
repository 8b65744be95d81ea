/*
 * Wires up the memory of one page. A single cache over the bridge or page storage is handed to the
 * parts that remember, forget, recall and sync the user's name, so they all work on the same
 * items. The result is one flat object of their functions.
 */
import { createRecall, type RecallSources } from './recall/memory-for-ask.ts'
import type { PageStorage } from './store/backing.ts'
import type { MemoryBridge } from './store/bridge-backing.ts'
import { createForget } from './store/forget.ts'
import { createInstallIdentity } from './store/install-identity.ts'
import { createMemoryCache } from './store/memory-cache.ts'
import { createRemember } from './store/remember.ts'
import { knownUserDetails, knownUserNameInfo } from './user-name/name-rows.ts'
import { createNameSync, NAME_SLOT_KEY } from './user-name/name-sync.ts'

interface PageMemoryDeps {
  /** Without it the items are kept in page storage. */
  bridge?: MemoryBridge
  storage: PageStorage
  sources: RecallSources
}

export type PageMemory = ReturnType<typeof createPageMemory>

/** A page's access to the saved memory. Create one for each page; it starts loading at once. */
export function createPageMemory({ bridge, storage, sources }: PageMemoryDeps) {
  const cache = createMemoryCache(bridge, storage)
  const { deviceId, loadInstallIdentity } = createInstallIdentity(bridge)
  const { remember, rememberDurably } = createRemember(cache)
  // With a bridge, the callback leaves page storage alone.
  const forgetting = createForget(cache, () => {
    if (!bridge) storage.setItem(NAME_SLOT_KEY, '1')
  })
  const names = createNameSync({
    cache,
    bridge,
    storage,
    rememberDurably,
    loadInstallIdentity,
    ...forgetting,
  })
  const { readMemory, memoryEnabled, noteMemoryUse } = cache
  // Not awaited, so creation stays synchronous. Callers that need the identity can await
  // `loadInstallIdentity` themselves.
  void loadInstallIdentity()

  return {
    ...cache,
    ...forgetting,
    ...createRecall({ sources, memoryEnabled, readMemory, noteMemoryUse, deviceId }),
    remember,
    rememberDurably,
    loadInstallIdentity,
    syncUserNameFact: names.syncUserNameFact,
    // Reads the items and the device id at each call, so the answer follows later changes.
    knownUserNameInfo: () => knownUserNameInfo(readMemory(), deviceId()),
    knownUserDetails: () => knownUserDetails(readMemory(), deviceId()),
    dispose(): void {
      // Retries are cancelled first, so that none runs against a disposed cache.
      names.cancelRetries()
      cache.dispose()
    },
  }
}
