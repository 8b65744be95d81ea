import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import type { MemoryItem } from '../../../../shared/memory/item.ts'

export type PageStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

/** Holds the whole item list in a page without the bridge, and held it in older versions. */
export const MEMORY_KEY = PAGE_KEYS.memoryItems.at

/** Where a page's items are kept. */
export interface Backing {
  /** As stored. The list is a new object after every change. */
  items(): readonly unknown[]
  /** Replaces the list. Returns whether the write was accepted; `persisted` tells whether it was saved. */
  write(items: MemoryItem[], forgotten: string[], requiredIds: readonly string[]): boolean
  purge(): void
  /** The outcome of the latest write. */
  persisted(): Promise<boolean>
}
