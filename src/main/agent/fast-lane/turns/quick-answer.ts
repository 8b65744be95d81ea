/*
 * Lets a small model answer from what the last turn read, beside the planner's next call. The call
 * starts only after a verified read with no open failures, and it claims the turn when a "yes" has
 * streamed or a usable reply is complete. Text that streams before the claim is kept unspoken;
 * once the turn is taken it is spoken as it arrives. The finished reply then runs as a normal turn
 * that cites the steps it rests on.
 */
import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import { READ_TOOLS } from '../../../../shared/loop/steps.ts'
import { type StreamedQuick, streamedQuick } from '../../loop/planner/stream/streamed-answer.ts'
import { openFailures } from '../../loop/policy/tries.ts'
import type { Ask, SideCall } from '../../loop/turn/ask.ts'
import { planOnce } from '../../loop/turn/planning/plan-once.ts'
import { answerSituation } from '../situations.ts'
import { giveBack, planShortcut } from './fast-turn.ts'

const USES_MAX = 8
const LANE = 'quick_answer'

/** Whether the ask wants a short answer and its last turn has just read something. */
function hasReadForAnswer({ state }: Ask): boolean {
  // Before the first turn the results default to an empty list, so there is no last result and the
  // answer is no.
  const { plan, results = [] } = state.turns.at(-1) ?? {}
  const reads = ({ tool, id }: { tool: string; id: string }) =>
    READ_TOOLS.includes(tool) ||
    (tool === 'service' && plan?.steps.find((step) => step.id === id)?.effect === 'read')
  const wantsAnswer = state.interp?.speak === 'answer' && ['answer', 'research'].includes(state.interp.mode)
  const last = results.at(-1)
  return wantsAnswer && last?.state === 'verified' && reads(last) && openFailures(state.tries).length === 0
}

/** Ties the answer to the steps that it was made from. */
function citingSteps({ state }: Ask, plan: WirePlan, turn: number): WirePlan {
  const verified = state.all
    .filter((result) => result.state === 'verified' && result.tool !== 'answer')
    .map(({ id }) => id)
  const steps = plan.steps.map((step) => {
    const own = step.uses.filter((id) => verified.includes(id))
    // Sources the model named are kept only if they were verified; if none remain, all verified
    // steps are cited. Of ten ids, the last eight stay. `after` is emptied because those steps are
    // already done.
    return { ...step, id: `q${turn}`, after: [], uses: (own.length > 0 ? own : verified).slice(-USES_MAX) }
  })
  return { ...plan, steps }
}

/** Asks a small model whether what was read answers the ask. It takes the turn as soon as its "yes" has streamed. */
export const quickAnswerCall: SideCall = async (ask, turn, signal) => {
  if (!hasReadForAnswer(ask)) return undefined
  const saidYes = Promise.withResolvers<true>()
  let isTaken = false
  let soFar: StreamedQuick | null = null
  // Does nothing until the turn is taken, since the planner may still win and the two must not
  // both speak.
  const speak = () => isTaken && soFar && ask.speech.earlyAnswer.fromQuickReply(turn, soFar)
  function onText(text: string): void {
    soFar = streamedQuick(text)
    if (soFar?.answered === 'yes') saidYes.resolve(true)
    speak()
  }
  const call = { situation: answerSituation(ask.situation), quickAnswer: true, onText }
  const answering = planOnce(ask, call, signal).then((reply) => {
    if (!reply.ok || reply.plan.steps[0]?.tool !== 'answer') return undefined
    return planShortcut(ask, citingSteps(ask, reply.plan, turn), turn, {
      lane: LANE,
      ms: reply.ms,
      model: reply.model,
    })
  })
  // A reply that fails or holds no answer settles as undefined and ends the call here, unless a
  // "yes" came first.
  if (!(await Promise.race([saidYes.promise, answering]))) return undefined
  return async () => {
    isTaken = true
    // Speaks what streamed before the turn was taken; later text is spoken by `onText`.
    speak()
    const run = await answering
    return run ? run() : giveBack(ask, LANE, 'cut')
  }
}
