import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { applyCurrencyBaton, bestToKeep } from '../../../../shared/memory/currency.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { sanitize } from '../../../../shared/memory/sanitize.ts'
import { memorySyncNoticeLine } from '../../../../shared/memory/sync-health.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import type { PageStorage } from './backing.ts'
import { BridgeBacking, type MemoryBridge } from './bridge-backing.ts'
import { createStorageBacking } from './storage-backing.ts'

export const MEMORY_ITEMS_MAX = 2000
export const USAGE_FLUSH_MS = 15_000
/** "0" switches memory off. */
export const MEMORY_ENABLED_KEY = PAGE_KEYS.memoryOn.at

export type MemoryCache = ReturnType<typeof createMemoryCache>

/** A page's items, and the guards that keep a write from crossing an account change or a wipe. */
export function createMemoryCache(bridge: MemoryBridge | undefined, storage: PageStorage) {
  let cache: { source: readonly unknown[]; items: MemoryItem[] } | undefined
  let ownershipEpoch = 0
  let wipeGeneration = 0
  let noticedSpell: number | undefined
  let usageTimer: ReturnType<typeof setTimeout> | undefined
  const wipeListeners = createListeners<[]>('memory wipe')
  const pendingUsage = new Map<string, { lastUsedAt: number; uses: number }>()

  const memoryEnabled = () => storage.getItem(MEMORY_ENABLED_KEY) !== '0'

  function dropUsage(): void {
    clearTimeout(usageTimer)
    usageTimer = undefined
    pendingUsage.clear()
  }

  const remote =
    bridge &&
    new BridgeBacking({
      bridge,
      storage,
      memoryEnabled,
      onScopeChanged() {
        ownershipEpoch++
        dropUsage()
      },
      onEmptied(isOtherScope) {
        wipeGeneration++
        if (!isOtherScope) wipeListeners.emit()
      },
    })
  const backing = remote ?? createStorageBacking(storage)

  /** New copies of the stored items, for a caller that changes them and writes the list. */
  function copyItems(): MemoryItem[] {
    const items = backing.items().flatMap((item) => sanitize(item) ?? [])
    applyCurrencyBaton(items)
    return items
  }

  /** Also while memory is off. Callers must not change the items. */
  function readMemoryRaw(): readonly MemoryItem[] {
    const source = backing.items()
    if (cache?.source !== source) cache = { source, items: copyItems() }
    return cache.items
  }

  /** Returns false when a required item does not fit the cap or cannot be stored. */
  function writeMemory(
    items: MemoryItem[],
    requiredIds: readonly string[] = [],
    forgotten: readonly string[] = [],
  ): boolean {
    applyCurrencyBaton(items)
    const ranked = items.length > MEMORY_ITEMS_MAX ? bestToKeep(items, Date.now()) : items
    const kept = ranked.slice(0, MEMORY_ITEMS_MAX)
    if (!requiredIds.every((id) => kept.some((item) => item.id === id))) return false
    return backing.write(
      kept,
      [...forgotten, ...ranked.slice(MEMORY_ITEMS_MAX).map(({ id }) => id)],
      requiredIds,
    )
  }

  function flushMemoryUsage(): void {
    const usage = new Map(pendingUsage)
    dropUsage()
    if (usage.size === 0 || !memoryEnabled()) return
    const items = copyItems()
    const used = items.filter(({ id }) => usage.has(id))
    for (const item of used) {
      const { lastUsedAt, uses } = usage.get(item.id)!
      item.lastUsedAt = Math.max(item.lastUsedAt, lastUsedAt)
      item.useCount += uses
    }
    if (used.length > 0) writeMemory(items)
  }

  return {
    memoryEnabled,
    copyItems,
    readMemoryRaw,
    writeMemory,
    flushMemoryUsage,
    /** Empty while memory is off. Callers must not change the items. */
    readMemory: (): readonly MemoryItem[] => (memoryEnabled() ? readMemoryRaw() : []),
    memoryReady: () => remote?.ready ?? Promise.resolve(),
    /** Resolves to whether the latest write was saved. */
    memoryPersisted: () => backing.persisted(),
    /** Empty without a bridge and before the first load. */
    memoryBridgeScope: () => remote?.scope ?? '',
    memoryWipeGeneration: () => wipeGeneration,
    /** Calls back when the current account's memory is wiped, from any page. Returns an unsubscribe function. */
    onMemoryWiped: wipeListeners.add,

    /** Returns a check that is true until the account changes or memory is wiped. */
    memoryMutationOwnership(): () => boolean {
      const [epoch, wipe] = [ownershipEpoch, wipeGeneration]
      return () => epoch === ownershipEpoch && wipe === wipeGeneration
    },

    purgeMemory(): void {
      wipeGeneration++
      dropUsage()
      backing.purge()
      wipeListeners.emit()
    },

    /** The marks are written together, later. */
    noteMemoryUse(ids: readonly string[]): void {
      if (ids.length === 0 || !memoryEnabled()) return
      const lastUsedAt = Date.now()
      for (const item of readMemoryRaw().filter(({ id }) => ids.includes(id))) {
        item.lastUsedAt = lastUsedAt
        item.useCount++
        pendingUsage.set(item.id, { lastUsedAt, uses: (pendingUsage.get(item.id)?.uses ?? 0) + 1 })
        usageTimer ??= setTimeout(flushMemoryUsage, USAGE_FLUSH_MS)
      }
    },

    /** Returns the line about a failing sync once for each failing spell. */
    takeMemorySyncNotice(): string | null {
      const health = remote?.syncHealth
      if (health?.since === undefined || health.since === noticedSpell) return null
      noticedSpell = health.since
      return memorySyncNoticeLine(health)
    },

    dispose(): void {
      dropUsage()
      remote?.dispose()
    },
  }
}
