/*
 * Holds the memory list as one JSON text under a single storage key, with a parsed copy that lasts
 * until the next write or purge. A write that throws is tried once more with a shorter list, and
 * the outcome is what `persisted` reports.
 */
import { bestToKeep } from '../../../../shared/memory/currency.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { type Backing, MEMORY_KEY, type PageStorage } from './backing.ts'

export function storedItems(storage: PageStorage): unknown[] {
  try {
    return listOf(parseJson(storage.getItem(MEMORY_KEY) ?? ''))
  } catch {
    // Text that cannot be parsed reads as no items.
    return []
  }
}

/** Keeps the items in page storage. When that is full, the less valuable half of them makes room. */
export function createStorageBacking(storage: PageStorage): Backing {
  let items: readonly unknown[] | undefined
  let saved = true

  function store(list: MemoryItem[]): boolean {
    const text = JSON.stringify(list)
    storage.setItem(MEMORY_KEY, text)
    // Reading the text back catches a storage that drops a write without throwing.
    return storage.getItem(MEMORY_KEY) === text
  }

  function storeFewer(list: MemoryItem[], requiredIds: readonly string[]): boolean {
    const expendable = list.filter(({ id, pinned }) => !pinned && !requiredIds.includes(id))
    // The best come first, so of 5 expendable items 2 stay and 3 are shed. Pinned and required
    // ones are not counted.
    const shed = new Set(bestToKeep(expendable, Date.now()).slice(Math.floor(expendable.length / 2)))
    try {
      if (shed.size > 0 && store(list.filter((item) => !shed.has(item)))) {
        console.warn(`[jarn-memory] storage full: shed ${shed.size} item(s), kept ${list.length - shed.size}`)
        return true
      }
      console.warn('[jarn-memory] storage full and nothing left to shed; this memory was not saved')
    } catch {
      console.warn('[jarn-memory] storage write failed after retry; this memory was not saved')
    }
    return false
  }

  return {
    items() {
      items ??= storedItems(storage)
      return items
    },
    write(list, _forgotten, requiredIds) {
      // Cleared before the attempt, so that after a failed write the next read shows what storage
      // really holds.
      items = undefined
      try {
        saved = store(list)
      } catch {
        saved = storeFewer(list, requiredIds)
      }
      return saved
    },
    purge() {
      items = undefined
      try {
        storage.removeItem(MEMORY_KEY)
        saved = storage.getItem(MEMORY_KEY) === null
      } catch {
        saved = false
      }
    },
    persisted: async () => saved,
  }
}
