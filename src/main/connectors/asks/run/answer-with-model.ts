/*
 * Runs the turn loop in which the model calls the service's tools, and turns its end into an
 * answer. The run object is shared state: the turns add cost and time to it, while the tool calls
 * fill the cards and the ledger. Tools are loaded and noted in the ledger before the loop starts.
 * If the loop ends without an answer, whatever the calls have found so far is used instead.
 */
import { CONNECTOR_WALK_OFFER } from '../../../../shared/connectors/asks.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { OfferedTools } from '../../contract/task-tools.ts'
import { mergeResultCards } from '../../results/merge-cards.ts'
import { namedItems } from '../answers/named-items.ts'
import { connectorWalkItems, foundItems } from '../answers/walk.ts'
import type { Answer } from './answered.ts'
import { lateAnswer } from './late-answer.ts'
import { offeredTools } from './offered-tools.ts'
import type { ConnectorRun } from './run.ts'
import type { AskServices, AskTurn } from './turn-loop.ts'

const MAX_COST_USD = 0.5

/** One turn of the model. Its cost counts for the ask, and its time doesn't count as the service's. */
export const turnOf =
  (run: ConnectorRun): AskTurn =>
  async (request, signal) => {
    const askedAt = performance.now()
    // Stops the service's clock; the finally block has to start it again, even after a failure or
    // an abort.
    run.timer.modelStarts()
    let failed = true
    try {
      const reply = await untilAborted(run.deps.turn(request, signal), signal)
      // Reached only when the turn has given a reply, so a failed turn adds time but no cost.
      run.costUsd += reply.usage.costUsd
      failed = false
      return reply
    } finally {
      run.timer.modelEnds()
      const ms = performance.now() - askedAt
      run.modelMs += ms
      run.ledger.noteTurn(ms, failed)
    }
  }

const servicesOf = ({ tools, ledger, calls, schemas }: ConnectorRun, found: OfferedTools): AskServices => ({
  offered: () => ({ connectorTools: found.tools, hotTools: found.hot }),
  tool(name) {
    // A tool without a known schema doesn't exist for the loop.
    if (!schemas.has(name)) return undefined
    return {
      isReadOnly: (input) => tools.isReadOnly(name, input),
      async run(input) {
        // The guard is asked before the call. Its refusal is thrown as an error, so the service is
        // not called.
        const refusal = ledger.guard(name, tools.isReadOnly(name, input), input)
        if (refusal) throw new Error(refusal)
        return (await calls.call(name, input)).text
      },
    }
  },
  sawUntrusted: () => tools.sawUntrusted(),
  openingNote: () => ledger.signedOutNote(),
  nudge: () => ledger.nudge(),
  finish: (answer) => ledger.finish(answer),
  report: (failed) => ledger.report(failed),
})

/** What the calls so far have found, for an ask that ends before the model has answered. */
export function answerInHand({ request, entry, service, calls, ledger, slow }: ConnectorRun): Answer {
  // Names the party whose time ran out. When nothing was slow this is the service, but the reason
  // below then uses its general wording.
  const slowOne = slow === 'model' ? 'I' : service
  const why = slow ? `${slowOne} was slow to finish` : "I couldn't finish this"
  const card = mergeResultCards(calls.cards)
  return {
    ...lateAnswer({ entry, service, ask: request.ask, calls, ledger, slowOne, why }),
    ...presentFields({ card }),
  }
}

/** Answers with a few turns of the model, which calls the service's tools. */
export async function answerWithModel(run: ConnectorRun): Promise<Answer> {
  const { request, goal, signal, calls, ledger } = run
  const found = await offeredTools(run)
  // Comes before the opening note is read, so the ledger already knows the tools by then.
  ledger.loaded(found)
  const connected = servicesOf(run, found)
  // The opening is the goal, followed by the signed-out note after a blank line when there is one.
  const end = await run.deps.runTurnLoop({
    taskId: request.id,
    goal,
    turn: turnOf(run),
    signal,
    connected,
    tools: {},
    maxCostUsd: MAX_COST_USD,
    opening: [goal, connected.openingNote()].filter(Boolean).join('\n\n'),
  })
  // Any other end still gives the user an answer, made from the finished calls.
  if (end.end !== 'answered') return answerInHand(run)
  const card = mergeResultCards(calls.cards)
  // Another answer may end in a question of its own, which a yes then means.
  if (!end.answer.includes(CONNECTOR_WALK_OFFER))
    return {
      text: end.answer,
      ...(card && { card: namedItems(card, end.answer, foundItems(calls.cards)?.items) }),
    }
  // The answer holds the exact offer that the goal asks for, so the items go along for a "yes" to
  // walk through.
  return {
    text: end.answer,
    ...presentFields({ card, walk: connectorWalkItems(calls.cards, end.answer) }),
  }
}
