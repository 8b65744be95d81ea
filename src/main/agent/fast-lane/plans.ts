/*
 * Builds the one-step plans of the fast lane and decides whether a plan from the planner's fast
 * call may run. fastPlanRefusal returns a reason to refuse, and undefined when the plan may run.
 */
import { type WirePlan, wirePlan, wireStep } from '../../../shared/loop/plan/wire-plan.ts'
import type { LaneOption } from './judge/options.ts'

const READING_MAX = 300
const FAST_TOOLS = ['open', 'answer']

export function focusPlan({ text, act }: LaneOption): WirePlan | undefined {
  if (act.kind !== 'focus') return undefined
  return wirePlan({
    reading: text.slice(0, READING_MAX),
    why: 'fast lane: one step',
    steps: [wireStep({ id: 's1', tool: 'open', target: act.target, input: '{}' })],
  })
}

/**
 * Only the reading is shortened; the step carries the full trimmed text. An empty target falls
 * back to "front".
 */
export function screenActPlan(said: string, target = ''): WirePlan {
  const text = said.trim()
  const input = JSON.stringify({ directScreenAct: true })
  return wirePlan({
    reading: text.slice(0, READING_MAX),
    why: 'fast lane: direct screen_act',
    steps: [
      wireStep({ id: 's1', tool: 'computer', target: target || 'front', text, input, effect: 'change' }),
    ],
  })
}

/** The plan opens a page, and leaves reading it to the planner. */
const fastHandoff = ({ steps, next, interpretation }: WirePlan): boolean =>
  next === 'continue' && steps[0]?.tool === 'open' && interpretation?.mode === 'answer'

/** Why a plan of the planner's fast call may not run. `reads` names the service tools that only read. */
export function fastPlanRefusal(
  plan: WirePlan | undefined,
  reads: readonly string[] = [],
): string | undefined {
  if (!plan?.steps) return 'no_plan'
  if (plan.ask?.question.trim()) return 'asks'
  const [step, ...others] = plan.steps
  if (!step) {
    // A plan without steps may give its cause in the reading: "refused payment" becomes
    // "none:payment".
    const cause =
      /refused (\w+)/.exec(plan.reading)?.[1] ?? /^fast lane: none \((\w+)/.exec(plan.reading)?.[1]
    return cause ? `none:${cause}` : 'none'
  }
  const isRead = step.tool === 'service' && others.length === 0
  // A single service read must go on to an answer, since its result still has to be told. Other
  // plans must be done, or open a page and hand over.
  const endsRight = isRead
    ? plan.next === 'continue' && plan.then.join() === 'answer'
    : plan.next === 'done' || fastHandoff(plan)
  // The first failed test names the reason, so a plan with several faults reports only the
  // earliest.
  if (!endsRight) return 'continues'
  if (isRead && !reads.includes(step.target)) return 'service:not_read'
  if (others.length > 0) return 'steps'
  if (!isRead && !FAST_TOOLS.includes(step.tool)) return `tool:${step.tool}`
  if (step.effect !== 'read') return `effect:${step.effect}`
  return step.wait_for.length > 0 ? 'waits' : undefined
}
