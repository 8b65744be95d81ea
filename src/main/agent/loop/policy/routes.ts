/*
 * Links the means that a situation offers with the steps that a plan takes, using one shared set
 * of route names. `routesOf` turns the available tools, tabs, apps, services and skills into the
 * routes for reading and for acting, and `routeOf` places a step on exactly one route.
 * `attemptKey` builds on `routeOf` to recognise a repeat. `routeTry` stores both results for a
 * step that ran, and the refusals compare them with those of a newly planned step, so a change
 * here shifts what counts as a repeat or as a spent route.
 */
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'

/** A means by which a plan reads or acts. The same ids head the lines of the situation's `means`. */
export type Route =
  | 'connector'
  | 'own_browser'
  | 'user_browser'
  | 'page'
  | 'screen'
  | 'screen_picture'
  | 'cli'
  | 'files'
  | 'terminal'
  | 'memory'
  | 'background_agent'
  | 'app_skill'
  | 'app_keys'
  | 'app_gui'
  | 'app_link'
  | 'app_open'
  | 'guide'
  | 'own_words'

/**
 * One route can stand in both lists, such as `files` or `terminal`, so its name alone does not
 * tell whether a step reads or acts.
 */
export interface RouteSet {
  read: Route[]
  act: Route[]
}

type Offer = Pick<Situation, 'tools' | 'services' | 'tabs' | 'apps' | 'skills'>

/**
 * Keeps the order in which the conditions are written. `untriedRoutes` sorts by rank with a stable
 * sort, so routes of equal rank reach the planner in this order.
 */
const offered = (routes: Partial<Record<Route, boolean>>): Route[] =>
  (Object.keys(routes) as Route[]).filter((route) => routes[route])

export function routesOf({ tools, services, tabs, apps, skills = [] }: Offer): RouteSet {
  const has = (tool: string) => tools.includes(tool)
  const browser = tabs.length > 0 || apps.some(canonicalBrowserApp)
  return {
    read: offered({
      connector: has('service') && services.length > 0,
      own_browser: has('docs_fetch'),
      user_browser: has('open') && has('look') && browser,
      page: has('look') && browser,
      screen: has('look'),
      screen_picture: has('look'),
      cli: has('run'),
      files: has('files'),
      terminal: has('session'),
      memory: ['history_search', 'screen_history', 'world_search', 'memory_search'].some(has),
      background_agent: has('delegate'),
    }),
    act: offered({
      connector: has('service') && services.some(({ write }) => write),
      app_skill: has('computer') && skills.length > 0,
      app_keys: has('computer'),
      app_gui: has('computer'),
      user_browser: has('open') && browser,
      app_link: has('open'),
      app_open: has('open'),
      guide: has('guide'),
      terminal: has('session'),
      files: has('files'),
      own_words: has('answer'),
      background_agent: has('delegate'),
    }),
  }
}

const TOOL_ROUTES = new Map<string, Route>([
  ['service', 'connector'],
  ['docs_fetch', 'own_browser'],
  ['run', 'cli'],
  ['projects', 'cli'],
  ['files', 'files'],
  ['session', 'terminal'],
  ['delegate', 'background_agent'],
  ['answer', 'own_words'],
  ['guide', 'guide'],
])
/** The excluded prefixes name things of the user's world, not URL schemes. */
const DEEP_LINK = /^(?!(?:repo|project|link|ws|person|app):)[a-z][a-z\d+.-]*:/i

/**
 * A tool that neither the switch nor `TOOL_ROUTES` names falls to `memory`, and `routeRefusal`
 * skips memory steps, so such a tool is not refused for repeating a failure.
 */
export function routeOf({ tool, target = '', text, input }: LoopStep): Route {
  switch (tool) {
    case 'open':
      // Must come before `DEEP_LINK`, which matches `https:` as well and would make a web page an
      // `app_link`.
      if (/^(?:https?|file):\/\//i.test(target.trim())) return 'user_browser'
      return DEEP_LINK.test(target.trim()) ? 'app_link' : 'app_open'
    case 'look':
      if (input.full === true || trimmedText(input.find)) return 'page'
      return text?.trim() ? 'screen_picture' : 'screen'
    case 'computer':
      if (trimmedText(input.skill)) return 'app_skill'
      return Array.isArray(input.do) ? 'app_keys' : 'app_gui'
    default:
      return TOOL_ROUTES.get(tool) ?? 'memory'
  }
}

const GATHERING: readonly Route[] = [
  'connector',
  'own_browser',
  'page',
  'screen',
  'screen_picture',
  'cli',
  'files',
  'terminal',
  'memory',
]

export const isGatheringRoute = (route: Route): boolean => GATHERING.includes(route)

/** Whether the step hands the page an order about saved workspaces, which it carries out when the ask has ended. */
export const ordersWorkspace = ({ tool, target }: { tool: string; target?: string }): boolean =>
  tool === 'service' && target?.trim() === 'workspace'

/** Whether the step only gathers data, of which the user sees nothing. */
export const onlyGathers = (step: LoopStep): boolean =>
  step.effect === 'read' && isGatheringRoute(routeOf(step)) && !ordersWorkspace(step)

/**
 * What is left out here does not make an attempt new: an `open` with another `text` keeps its key.
 */
function attemptedOf({ tool, action = '', text = '', input }: LoopStep): unknown[] {
  if (tool === 'computer') return [input.skill ?? '', input.params ?? '', input.do ?? '', text]
  if (tool === 'open') return [input.new === true, input.follow === true, input.close]
  return [action, text, tool === 'session' ? [input.agent ?? '', input.named ?? ''] : input]
}

/** Equal for two steps that would try the same thing on the same target. */
export function attemptKey(step: LoopStep): string {
  // A session is placed by its folder when it has one, otherwise by its target. An `open` of "
  // Notes" with empty input gives `app_open|notes|[false,false,null]`.
  const place = (step.tool === 'session' && trimmedText(step.input.cwd)) || trimmedText(step.target)
  return `${routeOf(step)}|${place.toLowerCase()}|${JSON.stringify(attemptedOf(step))}`
}
