/*
 * Looks up the step's words in memory and returns one "id: text" line for each row.
 */
import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { empty, found, free, wordsOf } from './free-tool.ts'

const ROWS_MAX = 12

/** `search` resolves to null when memory can't be read. */
export function memorySearchTool(
  search: (query: string, limit: number) => Promise<MemoryRow[] | null>,
): LoopTool {
  return free(async ({ step }) => {
    // A rejected search becomes null, so it gives the same unreadable receipt as memory that is
    // off.
    const rows = await search(wordsOf(step), ROWS_MAX).catch(() => null)
    if (!rows) return { ok: false, error: 'unreadable', out: 'memory is off or cannot be read right now' }
    return rows.length > 0 ? found(rows.map(({ id, text }) => `${id}: ${text}`).join('\n')) : empty()
  })
}
