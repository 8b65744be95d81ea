import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import type { Ask, Shortcut } from '../../loop/turn/ask.ts'
import { readPlan } from '../../loop/turn/planning/read-plan.ts'
import { runPlan } from '../../loop/turn/planning/run-plan.ts'
import { endingAfter } from '../../loop/turn/planning/turn-ending.ts'
import type { LaneDecision } from '../fast-lane.ts'
import type { LaneRun } from '../media-verb.ts'
import type { FastDeps } from './deps.ts'

/** Who planned a fast turn, for the action log. */
export interface FastSource {
  lane: string
  ms: number
  model?: string
}

/** Whether the words alone are the whole ask. The fast paths see neither pictures, files nor the ask before. */
export const standsAlone = ({ input }: Ask, fast: Pick<FastDeps, 'hasAttachments'>): boolean =>
  !input.follows && !input.pending_confirm && !input.pointing && !fast.hasAttachments(input.ask_id)

/** Logs why a fast path left the ask to the planner. */
export function giveBack({ input }: Ask, lane: string, why: string): undefined {
  console.log(
    `[jarn-loop] lane ${lane} gave ask=${input.ask_id.slice(0, 8)} back: ${why.replace(/[^\w.:-]/g, '_').slice(0, 60)}`,
  )
  return undefined
}

/** Returns the function that runs a fast plan as a turn; nothing when the parser refuses the plan. */
export function planShortcut(
  ask: Ask,
  wire: WirePlan,
  turn: number,
  source: FastSource,
): Shortcut | undefined {
  const parsed = readPlan(ask, wire, turn)
  if (!parsed.ok) return giveBack(ask, source.lane, `refused:${parsed.reason.split(':', 1)[0]}`)
  return async () => {
    if (parsed.plan.steps[0]?.tool === 'answer') ask.speech.earlyAck.suppress()
    ask.log({ t: 'plan', turn, ...source, plan: wire })
    const results = await runPlan(ask, wire, parsed.plan, turn)
    return endingAfter(ask, parsed.plan, results, turn)
  }
}

/** Takes a step that the fast lane ran as a turn. Returns whether the ask is done. */
function tookRan(ask: Ask, { plan, result, say }: LaneRun, turn: number, source: FastSource): boolean {
  const { state, deps } = ask
  ask.log({ t: 'plan', turn, ...source, plan })
  ask.log({ t: 'step', turn, target: plan.steps[0]?.target, effect: 'read', result })
  state.firstActAt ??= Math.max(state.t0, deps.now() - result.ms)
  if (result.state !== 'verified') return giveBack(ask, source.lane, `step:${result.state}`) ?? false
  state.all.push(result)
  state.hasServed = true
  if (say) {
    ask.speech.say('step', say, result.id)
    state.reports.set(result.id, { text: say, opens: false })
  }
  return true
}

export function decisionShortcut(
  ask: Ask,
  { decider, ms, plan, act }: LaneDecision,
  turn: number,
): Shortcut | undefined {
  const source = { lane: decider, ms, model: `fast:${decider}` }
  if (plan) return planShortcut(ask, plan, turn, source)
  return (
    act &&
    (async () => (tookRan(ask, await act(ask.stops.soft), turn, source) ? { status: 'done' } : undefined))
  )
}
