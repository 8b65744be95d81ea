import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { entriesOf } from '../../loop/action-log/entries.ts'

const RECENT_ASKS = 6
const SEARCH = /^<untrusted_data-[\da-f]+ source="web_search">/

/** Reads the outputs of earlier steps from the action log. */
export function createAnswerReads(log: Pick<ActionLog, 'entries' | 'artifact' | 'thread'>) {
  const resultsOf = async (askId: string) =>
    entriesOf(await log.entries(askId), 'step').map(({ result }) => result)

  return {
    /** The texts of the named steps or artifacts, in order. An unknown id adds nothing. */
    async readUses(askId: string, uses: readonly string[]): Promise<string[]> {
      if (uses.length === 0) return []
      const results = await resultsOf(askId)
      // A later turn can reuse a step id, and then means the newer step.
      const textOf = async (id: string) =>
        results.findLast((result) => result.id === id)?.out || (await log.artifact(id))?.text
      return (await Promise.all(uses.map(textOf))).flatMap((text) => text || [])
    },

    /** What the ask's web searches have found. */
    async readSearches(askId: string): Promise<string[]> {
      return (await resultsOf(askId)).flatMap(({ out }) => (out && SEARCH.test(out) ? out : []))
    },

    /** The step outputs with image markers, from this ask first and then from the recent ones. */
    async readAskOutputs(askId: string): Promise<string[]> {
      const recent = (await log.thread(RECENT_ASKS)).map(({ ask_id }) => ask_id)
      const results = await Promise.all([...new Set([askId, ...recent])].map(resultsOf))
      return results.flat().flatMap(({ out }) => (out && /\[image:/i.test(out) ? out : []))
    },
  }
}
