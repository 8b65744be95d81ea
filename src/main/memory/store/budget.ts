/*
 * Chooses which files have to go, without deleting anything itself; the caller removes them and
 * uses the returned total to see whether the rest still exceeds the budget.
 */
import type { MemoryItem } from '../../../shared/memory/item.ts'
import { numberOr } from '../../../shared/util/json.ts'
import type { FolderFile } from './scope-folder.ts'
import { isEpisodeShard, scriptIdOf, scriptShard } from './shard-names.ts'

export const MEMORY_BUDGET_BYTES = 32_000_000

/** The files to delete so that the folder fits its budget: old episodes, then scripts that never succeeded. */
export function planEviction(
  files: readonly FolderFile[],
  items: readonly MemoryItem[],
  budgetBytes: number,
) {
  let total = files.reduce((sum, { bytes }) => sum + bytes, 0)
  const evicted: FolderFile[] = []
  if (total <= budgetBytes) return { evicted, total }

  // Pinned scripts and those with a success are exempt. A script file without an item isn't, so it
  // can be evicted.
  const proven = new Set(
    items
      .filter((item) => item.pinned || numberOr(item.successCount, 0) > 0)
      .map(({ id }) => scriptShard(id)),
  )
  const episodes = files.filter(({ name }) => isEpisodeShard(name)).sort((a, b) => (a.name < b.name ? -1 : 1))
  const scripts = files.filter(({ name }) => scriptIdOf(name) && !proven.has(name))
  for (const file of [...episodes, ...scripts.sort((a, b) => a.mtimeMs - b.mtimeMs)]) {
    // With a budget of 100 and files of 60 and 50, evicting the 60 leaves 50 and the loop stops.
    if (total <= budgetBytes) break
    evicted.push(file)
    total -= file.bytes
  }
  return { evicted, total }
}
