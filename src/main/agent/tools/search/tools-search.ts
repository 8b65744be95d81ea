import type { LoopTool } from '../../loop/tool-contract.ts'
import { empty, found, free, wordsOf } from './free-tool.ts'

/** Lists the tools of connected services, and the skill cards, that fit a query. */
export function toolsSearchTool(search: (query: string) => Promise<string[]>): LoopTool {
  return free(async ({ step }) => {
    const query = wordsOf(step)
    if (!query) return { ok: false, error: 'no_query', out: 'tools_search needs words in target' }
    const rows = await search(query).catch(() => [])
    return rows.length > 0 ? found(rows.join('\n')) : empty()
  })
}
