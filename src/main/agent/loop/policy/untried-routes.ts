import type { LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { answersFromRead, isScreenRead, usedRoutes, verifiedReadSettlesAnswer } from './evidence.ts'
import { answersShort, lackOf, wantsGuide, wantsWords } from './plan-shape.ts'
import type { Route, RouteSet } from './routes.ts'
import { foundNothing, isPending, openFailures, type RouteTry, wasRefused, wasUnread } from './tries.ts'

const SCREEN_ROUTES: readonly Route[] = [
  'app_skill',
  'app_keys',
  'app_gui',
  'screen',
  'screen_picture',
  'page',
  'user_browser',
]
const RANKED: readonly Route[] = ['guide', ...SCREEN_ROUTES]

const rankOf = (route: Route): number => (RANKED.includes(route) ? RANKED.indexOf(route) : RANKED.length)

/** The routes that could still finish the ask after a failure or a short answer, best first. */
export function untriedRoutes(routes: RouteSet, tries: readonly RouteTry[], plan: LoopPlan): Route[] {
  const failures = openFailures(tries)
  const short = answersShort(plan)
  if (failures.length === 0) {
    // Reading cannot supply a missing means: "I can't change a running timer".
    const isHeld = (tried: RouteTry) => wasRefused(tried) && !wasUnread(tried)
    if (lackOf(plan) !== 'facts' || tries.some(isPending) || tries.some(isHeld)) return []
    if (verifiedReadSettlesAnswer(plan, tries, routes)) return []
    // What is to be forgotten is nowhere else.
    if (tries.some(foundNothing) && tries.every(({ route }) => route === 'memory')) return []
  }
  const failedReads = failures.filter(({ read }) => read)
  const failedActs = failures.filter(({ read }) => !read)
  // What failed was only another way to the same facts.
  if ((failedActs.length === 0 || wantsWords(plan)) && answersFromRead(plan, tries)) return []

  const gathered: Route[] = []
  if (short || failedReads.length > 0) gathered.push(...routes.read)
  if (failedActs.length > 0)
    gathered.push(...routes.act, ...routes.read.filter((route) => route === 'screen'))
  if (
    plan.interpretation?.mode === 'do' &&
    failedReads.some(({ route }) => isScreenRead(route) || route === 'page')
  )
    gathered.push(...routes.act.filter((route) => SCREEN_ROUTES.includes(route)))

  const wanted = new Set(gathered)
  wanted.delete('memory')
  // Key presses cannot see what they confirm.
  if (failedActs.some(({ effect }) => effect === 'money' || effect === 'delete')) wanted.delete('app_keys')
  if (wantsGuide(plan) && routes.act.includes('guide')) wanted.add('guide')
  else wanted.delete('guide')
  const used = usedRoutes(plan, tries)
  return [...wanted].filter((route) => !used.has(route)).sort((a, b) => rankOf(a) - rankOf(b))
}
