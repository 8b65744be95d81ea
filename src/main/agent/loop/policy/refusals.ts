// Refusal texts are written for the planner. Each starts with a code and a colon, which telemetry counts.

import { LOOP_LIMITS } from '../../../../shared/loop/limits.ts'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'
import { WANTS_TRUE_EFFECT } from '../turn/steps/approval.ts'
import { verifiedOutcomeAfterFailure } from './evidence.ts'
import { answersShort, asksUser, isAnswer, isGiveUp } from './plan-shape.ts'
import { attemptKey, type Route, type RouteSet, routeOf } from './routes.ts'
import { failedOnWorld, missedTarget, openFailures, type RouteTry, spends, wasRefused } from './tries.ts'
import { untriedRoutes } from './untried-routes.ts'

const ROUTE_SPENT_AFTER = 3
/** The routes that look into what this computer holds. */
const INVESTIGATE: readonly Route[] = ['memory', 'screen', 'files', 'connector', 'page', 'cli', 'terminal']

interface TurnOptions {
  /** The plan came on the ask's last turn, when nothing is refused. */
  final?: boolean
}

/** Whether the plan prepares a repeat of an attempt that once missed its target. */
function fixedRetry(
  index: number,
  key: string,
  steps: readonly LoopStep[],
  tries: readonly RouteTry[],
): boolean {
  const failures = tries.filter((tried) => tried.key === key && failedOnWorld(tried))
  const isNew = (step: LoopStep) => !isAnswer(step) && !tries.some((tried) => tried.key === attemptKey(step))
  return failures.length === 1 && missedTarget(failures[0]!) && steps.slice(0, index).some(isNew)
}

/** Whether a step was held only because it was planned with too low an effect. */
const wantsTrueEffect = ({ effect, error }: RouteTry): boolean =>
  !isCommitEffect(effect) && WANTS_TRUE_EFFECT.includes(error)

/** Whether the gate or the user refused what the ask did last. */
function wasLastActRefused(tries: readonly RouteTry[]): boolean {
  const act = tries.findLast(({ read, route }) => !read && route !== 'own_words')
  return !!act && wasRefused(act) && !wantsTrueEffect(act)
}

function routesSkippedByGivingUp(plan: LoopPlan, tries: readonly RouteTry[], routes: RouteSet): Route[] {
  const mayStop =
    openFailures(tries).some(({ committed }) => committed) ||
    wasLastActRefused(tries) ||
    verifiedOutcomeAfterFailure(plan, tries, routes)
  return isGiveUp(plan) && !mayStop ? untriedRoutes(routes, tries, plan) : []
}

/**
 * Whether the same attempt came back to be planned with its true effect, and the step has not changed it. A step that
 * was planned as a send can be held for other reasons, such as a changed draft.
 */
const wasSentBack = (tried: RouteTry, step: LoopStep): boolean =>
  wantsTrueEffect(tried) && tried.effect === step.effect && tried.key === attemptKey(step)

/** Refuses a plan that repeats a failure, stays on a spent route, or gives up while routes are untried. */
export function routeRefusal(
  plan: LoopPlan,
  tries: readonly RouteTry[],
  routes: RouteSet,
  { final }: TurnOptions = {},
): string | undefined {
  if (final) return undefined
  const sentBack = plan.steps.find((step) => tries.some((tried) => wasSentBack(tried, step)))
  if (sentBack)
    return `same_effect:${sentBack.id}: this did nothing as a "${sentBack.effect}", because its effect is a greater one. Plan it with the effect that it really has`
  const untried = untriedRoutes(routes, tries, plan).join(', ') || 'none left'
  for (const [index, step] of plan.steps.entries()) {
    const route = routeOf(step)
    if (isAnswer(step) || route === 'memory') continue
    const key = attemptKey(step)
    const repeated = tries.find((tried) => tried.key === key && failedOnWorld(tried))
    if (repeated && !fixedRetry(index, key, plan.steps, tries))
      return `same_route:${step.id}: repeats ${repeated.id} (${route}, failed ${repeated.error ?? repeated.state}). Take another route from means: untried ${untried}`
    const spent = tries.filter((tried) => spends(tried, step))
    if (spent.length >= ROUTE_SPENT_AFTER)
      return `route_spent:${step.id}: ${route} failed ${spent.length} times this ask (${spent.at(-1)!.error ?? 'failed'}). Switch route: untried ${untried}`
  }
  const skipped = routesSkippedByGivingUp(plan, tries, routes)
  if (skipped.length === 0) return undefined
  const what =
    answersShort(plan) && openFailures(tries).length === 0
      ? 'the answer lacks what was asked'
      : 'a step failed'
  return `untried_routes:${skipped.join(',')}: ${what} and these means are untried. Finish the job with the one that fits; ask or give up only if none can (say why in why)`
}

function routesThatFit(head: string, routes: readonly Route[]): string {
  const fits = (count: number) =>
    head.length + routes.slice(0, count).join(',').length <= LOOP_LIMITS.turnErrorChars
  return routes.filter((_, index) => fits(index + 1)).join(',')
}

function namesNothing(interpretation: PlanInterpretation | undefined): boolean {
  if (interpretation?.mode !== 'clarify') return false
  const { referents, destination, content } = interpretation
  return ![
    ...referents.flatMap(({ phrase, id }) => [phrase, id]),
    destination?.id,
    destination?.display,
    ...content.map(({ text }) => text),
  ].some((name) => name?.trim())
}

/** Refuses an open question to the user while nothing on this computer has been read. */
export function askBeforeInvestigating(
  plan: LoopPlan,
  tries: readonly RouteTry[],
  routes: RouteSet,
  { final }: TurnOptions = {},
): string | undefined {
  if (final || !asksUser(plan) || plan.ask?.options.some((option) => option.trim())) return undefined
  if (namesNothing(plan.interpretation)) return undefined
  const investigates =
    tries.some(({ read, route }) => read && INVESTIGATE.includes(route)) ||
    plan.steps.some((step) => step.effect === 'read' && INVESTIGATE.includes(routeOf(step)))
  const left = INVESTIGATE.filter((route) => routes.read.includes(route))
  if (investigates || left.length === 0) return undefined
  const head =
    'investigate_first: nothing read; read what this computer holds. A fact only the user knows (their business, a preference): ask again, never guess. Reads: '
  return head + routesThatFit(head, left)
}

/** The text that grants one more turn to a plan that gave up on the last turn with routes left. */
export function lastTurnHandback(
  plan: LoopPlan,
  tries: readonly RouteTry[],
  routes: RouteSet,
): string | undefined {
  const skipped = routesSkippedByGivingUp(plan, tries, routes)
  if (skipped.length === 0) return undefined
  const dropped = plan.steps.every(isAnswer) ? '' : "none of that plan's steps ran; plan them again. "
  const head = `untried_routes:${dropped}one more turn, the last, for the route that fits; give up only if none can (say why in why). Untried: `
  return head + (routesThatFit(head, skipped) || skipped[0])
}
