/*
 * Builds the planner's list of routes, split into reading and acting, with its time budget in
 * seconds. Each route id is joined to the kind of step that takes it, so "cli" becomes "cli: a run
 * step", and the lines keep the order of the route set when they go to compactMeans. The Record
 * type makes the compiler demand a line here for a newly added Route.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { compactMeans } from '../fitting/compact-means.ts'
import type { Route, RouteSet } from './routes.ts'

/** Refusals name routes by id, so each line says which step takes the route. */
const STEP_OF_ROUTE: Readonly<Record<Route, string>> = {
  connector: 'a service step on a connected service',
  own_browser: 'a docs_fetch step, which reads a public page without the browser',
  user_browser: "an open step with a web address, in the user's browser",
  page: 'a look step with full or find, which reads the whole page',
  screen: 'a look step without a text, which reads the visible text',
  screen_picture: 'a look step with a question about the picture',
  cli: 'a run step',
  files: 'a files step',
  terminal: 'a session step, in a shell or a coding agent',
  memory: 'a search of the history, the memory or the world',
  background_agent: 'a delegate step',
  app_skill: 'a computer step that names a skill',
  app_keys: 'a computer step with a do list of keys',
  app_gui: 'a computer step with only a goal, done on the screen',
  app_link: "an open step with an app's deep link",
  app_open: 'an open step with an app, a path or a handle',
  guide: 'a guide step, which shows the user how',
  own_words: 'an answer step',
}

/** Tells the planner which routes it has, and how much time. */
export function meansOf({ read, act }: RouteSet, budgetMs: number): NonNullable<Situation['means']> {
  const lineOf = (route: Route) => `${route}: ${STEP_OF_ROUTE[route]}`
  // Rounds to whole seconds: 1499 ms gives 1, and anything under 500 ms gives 0.
  return compactMeans({ read: read.map(lineOf), act: act.map(lineOf), budget_s: Math.round(budgetMs / 1000) })
}
