import { randomUUID } from 'node:crypto'
import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { FastLane } from '../../fast-lane/fast-lane.ts'
import { fastPlanRefusal } from '../../fast-lane/plans.ts'
import { answerSituation, fastSituation, firstSituation } from '../../fast-lane/situations.ts'
import type { Planner, PlannerRequest, PlannerSuccess } from '../../loop/planner/records.ts'
import { isQuestionAsk } from '../../loop/turn/speech/ask-kinds.ts'

const TIMEOUT_MS = 60_000
const ERROR_MAX = 120
const STEP_TEXT_MAX = 300

interface Lanes {
  protocol: PlannerRequest['v']
  plan: Planner
  judge: FastLane['judge']
}

type LaneResult = { at_ms: number } & (
  | PlannerSuccess
  | { ok: false; error: string; ms?: number; status?: number }
)

function summary(result: LaneResult) {
  if (!result.ok) return result
  const { ok, at_ms, ms, model, usage, plan } = result
  const steps = plan.steps.map(({ tool, target, action, effect, text = '' }) => ({
    tool,
    target,
    action,
    effect,
    text: cutCharsSafe(text, STEP_TEXT_MAX),
  }))
  return { ok, at_ms, ms, model, usage, plan: { reading: plan.reading, next: plan.next, steps } }
}

const isOnly = (tool: string, { steps }: WirePlan) => steps.length === 1 && steps[0]?.tool === tool

/** Makes the calls that race at the start of an ask, and reports each one's plan and time. Nothing is run. */
export async function timeLanes({ protocol, plan, judge }: Lanes, ask: string, given: Situation) {
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const askId = given.ask_id || randomUUID()
  const situation = {
    ...given,
    ask_id: askId,
    ask: { ...given.ask, said: ask, via: given.ask?.via ?? 'typed' },
  }
  const question = isQuestionAsk(ask)

  /** `call` is a function, because an incomplete Situation must fail only the lanes that read the missing part. */
  async function runLane(call: () => Partial<PlannerRequest>): Promise<LaneResult> {
    const began = Date.now()
    try {
      const result = await plan({ v: protocol, ask, askId, situation, log: [], ...call() }, signal)
      return { ...result, at_ms: Date.now() - began }
    } catch (error) {
      return {
        ok: false,
        at_ms: Date.now() - began,
        error: cutCharsSafe(messageOf(error), ERROR_MAX) || 'error',
      }
    }
  }

  const card = await runLane(() => ({ situation: answerSituation(situation), cardAnswer: true }))
  const [full, fast, judged, first] = await Promise.all([
    runLane(() => ({})),
    runLane(() => ({ situation: fastSituation(situation), fast: true })),
    judge(situation, signal),
    question ? undefined : runLane(() => ({ situation: firstSituation(situation), first: true })),
  ])
  const serviceReads = () => fastSituation(situation).services.flatMap(({ hot }) => hot)

  return {
    protocol,
    question,
    card: { ...summary(card), yes: card.ok && isOnly('answer', card.plan) },
    sonnet: summary(full),
    haiku: {
      ...summary(fast),
      refusal: fast.ok ? (fastPlanRefusal(fast.plan, serviceReads()) ?? null) : `planner:${fast.error}`,
    },
    judge: {
      at_ms: judged.ms,
      decider: judged.decider,
      note: judged.note,
      pick: judged.decider !== 'none',
      plan: judged.plan?.steps.map(({ tool, target, action }) => ({ tool, target, action })),
      ...(judged.act && { act: true }),
    },
    first: first
      ? { ...summary(first), ok_move: first.ok && isOnly('open', first.plan) }
      : { skipped: 'question' },
  }
}
