/*
 * Tries the readers that need no model, in a fixed order: list, search, overview. Each runs only
 * when the catalog entry has a recipe for it, and the first answer wins. They share one set of
 * options, so tool loading, the read-only check and the log work alike. The result is empty when
 * none of them can answer; a failed call throws instead and ends the attempts.
 */
import type { OfferedTools } from '../../contract/task-tools.ts'
import { COUNTING, partialAnswer, wordsAbout } from '../answers/partial-answer.ts'
import { directListRead } from '../direct/list-read.ts'
import { directOverviewRead } from '../direct/overview-read.ts'
import { directSearchRead } from '../direct/search-read.ts'
import type { Answer } from './answered.ts'
import { offeredTools } from './offered-tools.ts'
import type { ConnectorRun } from './run.ts'
import type { ServiceCalls } from './service-calls.ts'

type Call = Parameters<ServiceCalls['call']>

/** Answers without a model, when the ask is plain enough. */
export async function answerDirectly(run: ConnectorRun): Promise<Answer | undefined> {
  const { request, entry, service, goal, tools, ledger, calls } = run
  const { ask } = request
  const options = {
    entry,
    ask,
    service,
    goal,
    definitions: () => offeredTools(run),
    loaded: (found: OfferedTools) => ledger.loaded(found),
    isReadOnly: (tool: string) => tools.isReadOnly(tool, {}),
    why: (reason: string) =>
      console.log(`[jarn-connectors] ask → ${entry.id} not answered directly: ${reason}`),
  }
  async function read(whole: boolean, ...[tool, args]: Call) {
    const reply = await calls.call(tool, args, { whole })
    // A reply that reports an error becomes an exception, so the readers don't mistake its text
    // for data.
    if (reply.isError) throw new Error(reply.text)
    return reply
  }
  const readOnce = async (...call: Call) => (await read(false, ...call)).body ?? ''

  if (entry.listRead) {
    const listed = await directListRead({
      ...options,
      read: async (...call) => (await read(true, ...call)).list,
    })
    // Once the run is marked slow, a list with a card gets the wording of a partial answer. Asks
    // that match COUNTING keep the reader's own answer.
    const slow =
      listed?.card &&
      run.slow &&
      !COUNTING.test(ask) &&
      partialAnswer({ service, card: listed.card, ask, about: wordsAbout(entry) })
    // A partial answer is only made from a card, so the card is present here.
    if (listed) return slow ? { ...slow, card: listed.card! } : listed
  }
  const found = entry.searchRead && (await directSearchRead({ ...options, read: readOnce }))
  return found || (entry.overviewRead && (await directOverviewRead({ ...options, read: readOnce })))
}
