/*
 * Gathers the context for routing while the ask is on its way, so that the router need not wait
 * for one source after another. `startRoutePreflight` starts the reads side by side and returns at
 * once with a promise for the combined result. The front application and its page are read in
 * sequence, since the first decides how the second is found. Screen facts come last, as they
 * combine the front application, the window list and the named application.
 */
import { optionalRequestContext, type RequestBounds } from '../backend/request-scope.ts'
import type { BackendIdentity } from '../user-settings/vibe-memory.ts'
import { isBrowserApp } from './browser-app.ts'
import {
  type FrontAppDeps,
  frontAppForAsk,
  type NamedAppPeek,
  peekNamedApp,
  type ScreenFacts,
  screenFactsOf,
  type WindowList,
} from './front-app.ts'
import { type RouteSurfaces, type RouteSurfacesDeps, routeSurfaces } from './route-surfaces.ts'

/** What the router should know besides the ask. */
export interface RouteContext {
  identity: BackendIdentity | undefined
  /**
   * Kept as a settled result, so a failure to load the memory reaches the reader of this context
   * instead of rejecting it.
   */
  personal: PromiseSettledResult<{ memory: string }>
  installedApps: string[]
  surfaces: RouteSurfaces | undefined
  frontmostApp: string
  browserFrontmost: boolean
  /** The page in front; empty when there is none. */
  currentUrl: string
  appObservedAt: number
  browserObservedAt: number
  screenFacts: ScreenFacts
  namedPeek: NamedAppPeek
}

export interface RoutePreflight {
  ask: string
  /** Rejects only when the caller aborts. */
  ready: Promise<RouteContext>
}

export interface RoutePreflightDeps extends FrontAppDeps, RouteSurfacesDeps {
  resolveIdentity(): Promise<BackendIdentity | undefined>
  personalContextForAsk(ask: string): Promise<{ memory: string }>
  frontmostApp(): Promise<string>
  frontmostBrowserUrl(): Promise<string>
  listWindows(): Promise<WindowList>
  installedApps(): Promise<string[]>
}

const SCREEN_FACTS_WINDOWS_MS = 300

/** Starts to gather what the router needs as soon as the ask is known. */
export function startRoutePreflight(
  ask: string,
  deps: RoutePreflightDeps,
  bounds: Partial<RequestBounds> = {},
): RoutePreflight {
  async function readFront() {
    const nothing = { app: '', url: '', substituted: false }
    const front = await optionalRequestContext(() => frontAppForAsk(deps.frontmostApp, deps), nothing, bounds)
    // Taken before the address is read, which may take a while, so the application and the page
    // each carry their own time.
    const appObservedAt = Date.now()
    const browserFrontmost = isBrowserApp(front.app)
    // With Jarn in front, the browser is only the application used before, so its address comes
    // from the focus target, as in `front.url`.
    const readsBrowser = browserFrontmost && !front.substituted
    const currentUrl = readsBrowser
      ? await optionalRequestContext(deps.frontmostBrowserUrl, '', bounds)
      : front.url
    return {
      frontmostApp: front.app,
      browserFrontmost,
      currentUrl,
      appObservedAt,
      browserObservedAt: Date.now(),
    }
  }

  async function gather(): Promise<RouteContext> {
    // Overrides the caller's budget for the window list alone, which adds just a title.
    const windowBounds = { ...bounds, budgetMs: SCREEN_FACTS_WINDOWS_MS }
    // One rejection would reject the whole group, so each source brings its own fallback or is
    // settled.
    const [front, windows, namedPeek, identity, [personal], installedApps, surfaces] = await Promise.all([
      readFront(),
      optionalRequestContext<WindowList | undefined>(deps.listWindows, undefined, windowBounds),
      peekNamedApp(ask, deps),
      deps.resolveIdentity().catch(() => undefined),
      Promise.allSettled([deps.personalContextForAsk(ask)]),
      optionalRequestContext(deps.installedApps, [], bounds),
      optionalRequestContext(() => routeSurfaces(deps), undefined, bounds),
    ])
    const screenFacts = screenFactsOf(front.frontmostApp, windows, namedPeek)
    return { identity, personal, installedApps, surfaces, ...front, screenFacts, namedPeek }
  }

  const ready = gather()
  // The result may never be awaited.
  ready.catch(() => {})
  return { ask, ready }
}
