// Decides whether what the ask has verified so far is enough for a plan that only answers.

import type { LoopPlan, LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { hasReference } from '../../../../shared/loop/plan/references.ts'
import { claimsWork } from './claimed-work.ts'
import { answersShort, asksUser, hasOnlyAnswers, isAnswer } from './plan-shape.ts'
import { onlyGathers, type Route, type RouteSet, routeOf } from './routes.ts'
import { failedOnWorld, foundNothing, isPending, type RouteTry } from './tries.ts'

export const isScreenRead = (route: Route): boolean => route === 'screen' || route === 'screen_picture'

export const usedRoutes = (plan: LoopPlan, tries: readonly RouteTry[]): Set<Route> =>
  new Set([...tries.map(({ route }) => route), ...plan.steps.map(routeOf)])

/** The unused routes that would see more than a read by `route` did. */
function deeperReadsFor(route: Route, routes: RouteSet, used: ReadonlySet<Route>): Route[] {
  if (!isScreenRead(route)) return []
  const deeper: Route[] = route === 'screen' ? ['screen_picture'] : []
  if (routes.read.includes('page')) deeper.push('page', 'own_browser')
  return deeper.filter((each) => routes.read.includes(each) && !used.has(each))
}

const isEvidence = (tried: RouteTry): boolean =>
  (tried.state === 'verified' || foundNothing(tried)) &&
  tried.route !== 'memory' &&
  tried.route !== 'own_words'

const endsInAnswer = (plan: LoopPlan): boolean =>
  !asksUser(plan) && plan.next === 'done' && hasOnlyAnswers(plan)

const citedBy = (plan: LoopPlan, reads: readonly RouteTry[]): RouteTry[] =>
  reads.filter(({ id }) => plan.steps.some((step) => step.uses.includes(id)))

function nothingDeeperLeft(cited: readonly RouteTry[], used: ReadonlySet<Route>, routes?: RouteSet): boolean {
  const isFinal = ({ route }: RouteTry) =>
    routes ? deeperReadsFor(route, routes, used).length === 0 : !isScreenRead(route)
  return cited.length > 0 && cited.every(isFinal)
}

/** The verified reads that the plan's final answer names as its sources. */
function sourcesOf(plan: LoopPlan, tries: readonly RouteTry[]): RouteTry[] {
  const reads = tries.filter((tried) => tried.read && isEvidence(tried))
  return endsInAnswer(plan) ? citedBy(plan, reads) : []
}

/** Whether an answer that falls short rests on reads that no unused route could better. */
export const verifiedReadSettlesAnswer = (
  plan: LoopPlan,
  tries: readonly RouteTry[],
  routes: RouteSet,
): boolean => nothingDeeperLeft(sourcesOf(plan, tries), usedRoutes(plan, tries), routes)

/** Whether the plan ends in a complete answer from something that was read. */
export const answersFromRead = (plan: LoopPlan, tries: readonly RouteTry[]): boolean =>
  !answersShort(plan) && sourcesOf(plan, tries).length > 0

export function verifiedOutcomeAfterFailure(
  plan: LoopPlan,
  tries: readonly RouteTry[],
  routes?: RouteSet,
): boolean {
  const lastFailure = tries.findLastIndex(failedOnWorld)
  if (!endsInAnswer(plan) || lastFailure < 0) return false
  const later = tries.slice(lastFailure + 1)
  if (later.some((tried) => tried.route === 'terminal' && isPending(tried))) return true

  const verified = later.filter(isEvidence)
  const reads = verified.filter(({ read }) => read)
  const cited = citedBy(plan, reads)
  if (answersShort(plan)) return nothingDeeperLeft(cited, usedRoutes(plan, tries), routes)
  if (tries[lastFailure]!.seen || verified.some(({ read }) => !read) || cited.length > 0) return true
  // A step that was skipped is no source, so naming it is a slip.
  const citesNothing = !tries.some(({ id }) => plan.steps.some(({ uses }) => uses.includes(id)))
  return reads.length > 0 && citesNothing && plan.interpretation?.mode === 'answer'
}

/** Whether an answer rests on reads of its own plan although it does not quote them, and so cannot know what they say. */
export function isWrittenBlind(answer: LoopStep, steps: readonly LoopStep[]): boolean {
  if (!isAnswer(answer) || hasReference([answer.text, answer.input])) return false
  const reads = steps.filter(onlyGathers)
  const onlyReadsBeside = reads.length > 0 && steps.every((step) => isAnswer(step) || onlyGathers(step))
  // An answer that names only reads of earlier turns knows what it needs.
  if (!reads.some(({ id }) => answer.uses.includes(id))) return onlyReadsBeside && answer.uses.length === 0
  return onlyReadsBeside || !claimsWork(answer.text)
}
