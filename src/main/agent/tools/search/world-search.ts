import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { found, free } from './free-tool.ts'

/** `search` resolves to one line for each fact, or to null when the account has no readable world store. */
export function worldSearchTool(search: (query: string) => Promise<string[] | null>): LoopTool {
  return free(async ({ step: { text, target, input } }) => {
    const query = [text, target, input.query, input.text].map((each) => trimmedText(each)).find(Boolean)
    if (!query) return { ok: false, error: 'no_query', out: 'world_search needs words in text' }
    const lines = await search(query).catch(() => null)
    if (!lines) return { ok: false, error: 'unreadable', out: 'no world facts for this account yet' }
    return found(lines.join('\n') || 'no world fact matches that', { n: lines.length })
  })
}
