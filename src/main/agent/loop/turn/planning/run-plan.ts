import { LOOP_LIMITS } from '../../../../../shared/loop/limits.ts'
import { thenStep } from '../../../../../shared/loop/plan/follow-on-steps.ts'
import { freeStepId } from '../../../../../shared/loop/plan/ids.ts'
import { type LoopPlan, planSignature } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { WirePlan } from '../../../../../shared/loop/plan/wire-plan.ts'
import type { TurnFront } from '../../../../../shared/loop/planner.ts'
import { isActingTool, type StepResult } from '../../../../../shared/loop/steps.ts'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import { compactServiceOut } from '../../fitting/compact-service-out.ts'
import { recipientOf } from '../../plan/card-texts.ts'
import { maySubmit, withoutOrder } from '../../plan/ordered-by-user.ts'
import { onlyGathers } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'
import { noteReports } from '../reports.ts'
import { WANTS_TRUE_EFFECT } from '../steps/approval.ts'
import { runBatch } from '../steps/batch.ts'
import { FINAL_READ_MS } from '../steps/checks.ts'
import { reportSteps } from '../steps/narration.ts'
import { didRun, type PreStarted } from '../steps/ran.ts'
import { cutOutput } from './cut-output.ts'

/** Once after a look at the whole text, and once as a deletion. */
const UNREAD_REPEATS_MAX = 2
/** A step that would have replaced a text which the planner hasn't read. It pressed nothing, so its plan may come again. */
const isUnread = ({ error }: StepResult): boolean => error === 'unread_text'

const outChars = (results: readonly StepResult[]): number =>
  results.reduce((sum, { out = '' }) => sum + out.length, 0)

/** The results with outputs that leave room for those of later turns. */
function forPlanner({ turns, receipts }: Ask['state'], results: readonly StepResult[]): StepResult[] {
  const room = LOOP_LIMITS.askOutChars - outChars(turns.flatMap((turn) => turn.results))
  const max = Math.max(LOOP_LIMITS.resultOutChars, Math.floor(room / results.length))
  return results.map((result) => {
    const { id, tool, out } = result
    if (!out) return result
    const fits =
      tool === 'service' ? compactServiceOut(out, max) : cutOutput(out, max, receipts.get(id)?.data?.part)
    return { ...result, out: fits }
  })
}

async function runAndKeep(ask: Ask, plan: LoopPlan, turn: number, pre?: PreStarted): Promise<StepResult[]> {
  noteReports(ask, plan)
  const results = await runBatch(ask, plan, turn, { pre })
  ask.state.all.push(...results)
  ask.state.hasServed ||= plan.steps.some((step) => !onlyGathers(step))
  return results
}

/** Runs the steps that the plan's `then` names, each on the result of the step before it. */
async function runFollowOns(ask: Ask, wire: WirePlan, plan: LoopPlan, turn: number): Promise<StepResult[]> {
  const { state, deps } = ask
  const results: StepResult[] = []
  let previous = plan.steps.at(-1)
  for (const kind of wire.then) {
    const id = freeStepId('then', new Set(state.all.map((result) => result.id)))
    const step = previous && thenStep(kind, id, previous, state.receipts.get(previous.id))
    if (!step || !deps.tools[step.tool]) continue
    results.push(...(await runAndKeep(ask, { ...plan, steps: [step] }, turn)))
    previous = step
  }
  return results
}

/** Returns undefined when the read takes too long: an earlier turn's front could mislead the planner. */
async function readFront({ deps, state, stops }: Ask): Promise<TurnFront | undefined> {
  if (stops.soft.aborted) return undefined
  const front = await settledWithin(deps.probe.front(), FINAL_READ_MS, null)
  if (!front) return undefined
  state.lastFront = { app: front.app, bundle: front.bundle, title: front.title, url: front.url }
  return state.lastFront
}

/** Runs an accepted plan as one turn, speaks its lines and appends it to the turn log. */
export async function runPlan(
  ask: Ask,
  wire: WirePlan,
  plan: LoopPlan,
  turn: number,
  pre?: PreStarted,
): Promise<StepResult[]> {
  const { state, speech } = ask
  const { interpretation } = plan
  const isOrdered =
    interpretation &&
    !state.hasUsedOrder &&
    maySubmit(interpretation, ask.input.said, ask.situation) &&
    (await ask.outflow.readings.orders('submit'))
  state.interp = interpretation && (isOrdered ? interpretation : withoutOrder(interpretation))
  state.recipient = recipientOf(plan)
  const ack = plan.interpretation?.speak === 'nothing' ? '' : plan.ack.trim()
  if (ack && plan.steps.some(({ tool }) => tool !== 'answer')) speech.planAck.set(ack)
  else if (ack && plan.steps.length === 0 && !plan.ask) speech.say('ack', ack)

  const results = await runAndKeep(ask, plan, turn, pre)
  if (plan.next === 'done') speech.planAck.drop()
  reportSteps(ask, plan, results, turn)
  if (results.every(didRun)) results.push(...(await runFollowOns(ask, wire, plan, turn)))
  // The signature leaves the effect out.
  const wantsTrueEffect = results.some(({ error }) => WANTS_TRUE_EFFECT.includes(error))
  const signature = planSignature(plan)
  if (results.some(isUnread)) state.unreadPlans.push(signature)
  const unreadStops = state.unreadPlans.filter((each) => each === signature).length
  const wantsLook = results.some(isUnread) && unreadStops <= UNREAD_REPEATS_MAX
  // Without its signature, a stopped plan may run again, and so may the look before it.
  if (!wantsTrueEffect) state.ranPlans.push(wantsLook ? '' : signature)

  const acted = results.some(({ tool, state }) => isActingTool(tool) && state !== 'skipped')
  const front = acted ? await readFront(ask) : undefined
  // The planner must see the ids under which the results are kept, which the parser may have changed.
  const steps = wire.steps.map((step, index) => {
    const { id, after, uses } = plan.steps[index]!
    return { ...step, id, after, uses }
  })
  state.turns.push({
    plan: { ...wire, steps },
    results: forPlanner(state, results),
    ...(front && { front }),
  })
  return results
}
