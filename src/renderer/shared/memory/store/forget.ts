/*
 * Removes items from a page's memory, by one id or through a caller's rewrite of the list, and
 * passes the dropped ids to `writeMemory` with what is kept. Forgetting an item that states the
 * user's name widens to the rows with that name and the fixed sign-in id. The durable variant
 * waits for the load, then for the save.
 */
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { nameIn, SIGN_IN_NAME_ID } from '../user-name/name-rows.ts'
import type { MemoryCache } from './memory-cache.ts'

/** A forgotten name must not return from another row or from the sign-in. */
function idsForgottenWith(id: string, items: readonly MemoryItem[]): string[] {
  const item = items.find((each) => each.id === id)
  const name = item && nameIn(item)?.toLowerCase()
  // An id with no item here still reaches the write as forgotten.
  if (!name) return [id]
  return [SIGN_IN_NAME_ID, ...items.filter((row) => nameIn(row)?.toLowerCase() === name).map((row) => row.id)]
}

export function createForget(cache: MemoryCache, onSignInNameForgotten: () => void) {
  function forget(id: string): void {
    if (!id) return
    const items = cache.copyItems()
    const ids = idsForgottenWith(id, items)
    if (ids.includes(SIGN_IN_NAME_ID)) onSignInNameForgotten()
    const kept = items.filter((item) => !ids.includes(item.id))
    cache.writeMemory(kept, [], ids)
  }

  return {
    forget,

    /** Resolves to whether the forget was saved. */
    async forgetDurably(id: string): Promise<boolean> {
      // Taken before the wait, so an account change or wipe during the load cancels the forget.
      const isOwned = cache.memoryMutationOwnership()
      await cache.memoryReady()
      if (!id || !isOwned()) return false
      forget(id)
      return cache.memoryPersisted()
    },

    /** Passes a copy of every item through `change`, which drops an item by returning null. */
    rewriteMemory(change: (item: MemoryItem) => MemoryItem | null): { changed: number; dropped: number } {
      const kept: MemoryItem[] = []
      const dropped: string[] = []
      let changed = 0
      for (const item of cache.copyItems()) {
        // Serialized before the call because `change` may edit its copy in place.
        const before = JSON.stringify(item)
        const after = change(item)
        if (after) kept.push(after)
        else dropped.push(item.id)
        if (after && JSON.stringify(after) !== before) changed++
      }
      if (changed + dropped.length > 0) cache.writeMemory(kept, [], dropped)
      return { changed, dropped: dropped.length }
    },
  }
}
