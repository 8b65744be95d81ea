import type { LoopPlan } from '../../../../../shared/loop/plan/loop-plan.ts'
import { claimWithoutWork } from '../../policy/claimed-work.ts'
import { isWrittenBlind } from '../../policy/evidence.ts'
import { guideDue } from '../../policy/guide-due.ts'
import { askBeforeInvestigating, lastTurnHandback, routeRefusal } from '../../policy/refusals.ts'
import { routesOf } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'

/** These tell the planner that it may insist, so each is used once in an ask. */
const REFUSED_ONCE = ['untried_routes', 'guide_due', 'investigate_first', 'nothing_done']

const codeOf = (refusal: string) => refusal.split(':', 1)[0]!

/** Returns a function that gives the reason why a parsed plan may not run, or nothing. */
export function createPlanJudge(ask: Ask): (plan: LoopPlan, turn: number) => string | undefined {
  const { state, situation, budget } = ask
  const routes = routesOf(situation)
  const used = new Set<string>()
  let handedBack = false

  /** A plan without steps may only end an ask that has already done or said something. */
  const isEmpty = ({ steps, ask: question, next }: LoopPlan): boolean =>
    steps.length === 0 && !question && (next === 'continue' || !state.hasServed)

  function judgeLastTurn(plan: LoopPlan): string | undefined {
    const handback = handedBack ? undefined : lastTurnHandback(plan, state.tries, routes)
    if (!handback) return undefined
    handedBack = true
    budget.addTurn()
    return handback
  }

  return (plan, turn) => {
    if (isEmpty(plan)) return 'empty_plan: plan a step, an answer or a question'
    if (budget.isLastTurn(turn)) return judgeLastTurn(plan)
    // An answer that will not be shown claims nothing.
    const shown = plan.steps.filter((step) => !isWrittenBlind(step, plan.steps))
    const front = state.lastFront ?? situation.front
    const refusal = [
      routeRefusal(plan, state.tries, routes, { final: false }),
      askBeforeInvestigating(plan, state.tries, routes, { final: false }),
      guideDue(plan, routes, { final: false, frontApp: front.app, frontUrl: front.url }),
      claimWithoutWork({ ...plan, steps: shown }, state.all),
    ].find((text) => text && !used.has(codeOf(text)))
    if (refusal && REFUSED_ONCE.includes(codeOf(refusal))) used.add(codeOf(refusal))
    return refusal ?? undefined
  }
}
