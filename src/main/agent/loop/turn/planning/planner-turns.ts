/*
 * Drives an ask through planner turns until one of them gives an ending. In a turn the routine
 * model may plan first; otherwise the planner races the side calls, and the winner is either a
 * shortcut to run or a plan to read and judge. An accepted plan is run together with what its
 * stream started ahead, while a refused one goes back to the planner with the reason. The count in
 * state.turnsUsed numbers the turns and is held against the budget.
 */
import { LOOP_LIMITS } from '../../../../../shared/loop/limits.ts'
import { wirePlan, wirePlanSchema } from '../../../../../shared/loop/plan/wire-plan.ts'
import { closingLine } from '../../../../../shared/loop/wording/lines.ts'
import { span } from '../../../../telemetry/trace/spans.ts'
import type { PlannerError, PlannerResult } from '../../planner/records.ts'
import { routineEscalation } from '../../policy/routine-escalation.ts'
import type { Ask } from '../ask.ts'
import type { Ending } from '../deps.ts'
import { unfinishedLine } from '../reports.ts'
import { didRun } from '../steps/ran.ts'
import { ABORTED, unlessAborted } from '../stops.ts'
import { createPlanJudge } from './plan-judge.ts'
import { planOnce } from './plan-once.ts'
import { racePlanner } from './race-planner.ts'
import { readPlan } from './read-plan.ts'
import { runPlan } from './run-plan.ts'
import { createStreamedStart } from './streamed-start.ts'
import { endingAfter, giveUp } from './turn-ending.ts'

/** So many refused plans in a row end the ask. */
const REFUSALS_IN_A_ROW_MAX = 3

function logPlan(
  { log, state, situation }: Ask,
  turn: number,
  reply: PlannerResult,
  escalated?: string,
): void {
  // The front that the steps last saw is newer than the one from the start of the ask.
  const front = state.lastFront ?? (situation.front.app ? { app: situation.front.app } : undefined)
  log({
    t: 'plan',
    turn,
    ms: reply.ms,
    lane: 'planner',
    ...(reply.ok ? { model: reply.model, plan: reply.plan, planner: reply.planner } : { error: reply.error }),
    ...(front && { front }),
    ...(escalated && { escalated }),
  })
}

async function plannerFailed(
  { deps, stops, speech, state }: Ask,
  { error, message }: { error: PlannerError; message?: string },
): Promise<Ending> {
  const offline = error === 'network' && deps.isOffline && (await unlessAborted(deps.isOffline(), stops.soft))
  // The user may stop the ask while the connection is being checked, and a stopped ask must not
  // speak of a failure.
  if (offline === ABORTED || stops.soft.aborted) return { status: 'stopped' }
  const code = offline ? 'offline' : error
  // "aborted" without a stop means that the backend dropped the call.
  const line = message ?? closingLine('failed', 'none', code === 'aborted' ? 'unavailable' : code) ?? ''
  speech.say('fail', unfinishedLine(line, state))
  return { status: 'failed', why: `planner_failed_${code}` }
}

/** Returns the routine model's plan when there is one that may stand. */
async function routinePlan(ask: Ask, turn: number): Promise<PlannerResult | undefined> {
  const model = ask.deps.routineModel
  const reply = model ? await planOnce(ask, { model }) : undefined
  // A failed routine call is not reported; the planner takes the same turn instead.
  if (!reply?.ok) return undefined
  const parsed = readPlan(ask, reply.plan, turn)
  const escalated = parsed.ok ? routineEscalation(parsed.plan) : 'refused'
  if (!escalated) return reply
  // The rejected reply is logged here with its reason, because takeTurn logs just the reply that
  // it goes on with.
  logPlan(ask, turn, reply, escalated)
  return undefined
}

/** Plans and runs turn after turn, until one of them ends the ask. */
export async function runPlannerTurns(ask: Ask): Promise<Ending> {
  const { state, stops, budget } = ask
  const judge = createPlanJudge(ask)
  let refusalsInARow = 0
  /** After a shortcut that did more than gather data and did not end the ask, the next turn is the planner's alone. */
  let tookShortcut = false

  async function takeTurn(turn: number): Promise<Ending | undefined> {
    const streamed = createStreamedStart(ask, turn)
    const sideCalls = tookShortcut && state.hasServed ? [] : (ask.deps.sideCalls ?? [])
    const reply = (await routinePlan(ask, turn)) ?? (await racePlanner(ask, turn, streamed, sideCalls))
    // Set before the shortcut runs, because the next turn reads it to decide whether side calls
    // may enter.
    tookShortcut = typeof reply === 'function'
    if (typeof reply === 'function') return reply().finally(streamed.releaseAck)
    logPlan(ask, turn, reply)
    // A plan that arrives after a soft stop is dropped along with its early steps, and the ask
    // ends as stopped, not failed.
    if (!reply.ok || stops.soft.aborted) {
      await streamed.drop()
      return reply.ok ? { status: 'stopped' } : plannerFailed(ask, reply)
    }

    // Fills in the members that the planner left out. The parser refuses a plan that does not pass here.
    const wire = wirePlanSchema.safeParse({ ...reply.plan, interpretation: undefined }).data ?? wirePlan({})
    // The interpretation was blanked for the schema check and comes back as it was received, so
    // that its shape does not cost the plan its steps.
    const written = { ...wire, interpretation: reply.plan.interpretation }
    const parsed = readPlan(ask, reply.plan, turn)
    const refusal = parsed.ok ? judge(parsed.plan, turn) : parsed.reason
    if (parsed.ok && !refusal) {
      refusalsInARow = 0
      const { plan } = parsed
      const pre = await streamed.takeOver(wire, plan)
      const results = await runPlan(ask, written, plan, turn, pre)
      return endingAfter(ask, plan, results, turn)
    }

    const error = refusal!.slice(0, LOOP_LIMITS.turnErrorChars)
    ask.log({ t: 'plan_refused', turn, reason: error })
    // planOnce sends these turns as its log, so the next call shows the planner its refused plan
    // and the reason.
    state.turns.push({ plan: written, results: [], error })
    await streamed.drop()
    // The first and second refusal in a row lead to another turn and the third ends the ask. An
    // accepted plan sets the count back to 0.
    if (++refusalsInARow < REFUSALS_IN_A_ROW_MAX) return undefined
    // The ask counts as a planner failure just when the last plan could not be parsed and no step
    // has run.
    return parsed.ok || state.all.some(didRun)
      ? giveUp(ask, 'plans_refused')
      : plannerFailed(ask, { error: 'invalid' })
  }

  while (!stops.soft.aborted) {
    if (!budget.allowsTurn(state.turnsUsed)) return { status: 'budget' }
    // Counted before the turn runs, so refused and failed turns use up the budget too.
    const turn = state.turnsUsed++
    const ending = await span('deliberation.turn', { n: turn }, () => takeTurn(turn))
    if (ending) return ending
  }
  return { status: 'stopped' }
}
