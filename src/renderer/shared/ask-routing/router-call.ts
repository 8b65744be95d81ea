import { isoWithOffset, nowLine } from '../../../shared/asks/now-line.ts'
import type { AskRequest } from '../../../shared/backend/protocol/asks.ts'
import { redactUrl } from '../../../shared/redaction/redact.ts'
import { type EdgeBridge, postEdge } from '../backend/bridge-calls.ts'
import { type EdgeResponse, runEdgeCall } from '../backend/edge-call.ts'
import { classifyEdgeFailure, type EdgeFailureClass } from '../backend/edge-failure.ts'
import { networkState } from '../backend/network-state.ts'
import { createRequestScope, type RequestBounds } from '../backend/request-scope.ts'
import { trace } from '../trace/tracer.ts'
import { fitIntentScreenshot, learnIntentScreenshotCap } from './intent-screenshot.ts'
import {
  type RouteContext,
  type RoutePreflight,
  type RoutePreflightDeps,
  startRoutePreflight,
} from './route-preflight.ts'
import { type IsSettingsPane, parseRoute, type Route } from './route-reply.ts'
import {
  type KnownNamesDeps,
  type RouteTurnDeps,
  routeKnownProjects,
  routeSavedNames,
  routeTurnOf,
} from './route-turn.ts'

export interface RouterCallDeps extends RoutePreflightDeps, RouteTurnDeps, KnownNamesDeps {
  /** The bridge's router channel. */
  route: EdgeBridge
  isSettingsPane: IsSettingsPane
}

interface RouteCallOptions extends Partial<RequestBounds> {
  /** What was started when the ask became known. */
  preflight?: RoutePreflight
  /** Base64 or a data address. */
  screenshot?: string
}

const ROUTE_CALL_TIMEOUT_MS = 25_000
const TOO_LARGE = 413

function contextFields(context: RouteContext) {
  const { personal, installedApps, surfaces, frontmostApp, browserFrontmost, currentUrl } = context
  return {
    memory: personal.status === 'fulfilled' ? personal.value.memory : '',
    installedApps,
    surfaces,
    screen: {
      app: frontmostApp,
      appObservedAt: isoWithOffset(new Date(context.appObservedAt)),
      browserFrontmost,
      url: redactUrl(currentUrl),
      urlObservedAt: isoWithOffset(new Date(context.browserObservedAt)),
      ...context.screenFacts,
    },
  }
}

/** Asks the backend what an ask is and how to serve it. */
export function createRouterCall(deps: RouterCallDeps) {
  let lastRouteFailure: EdgeFailureClass | undefined

  function fail(cls: EdgeFailureClass | undefined): undefined {
    lastRouteFailure = cls
  }

  /** Returns the send function for one call's attempts. After a too-large refusal it omits the screenshot. */
  function sender(body: AskRequest, screenshot: string, model: string, signal: AbortSignal) {
    let picture = screenshot
    const post = () =>
      postEdge(deps.route, { body: { ...body, ...(picture && { screenshot: picture }) }, model }, signal)
    return async function send(): Promise<EdgeResponse> {
      const response = await post()
      if (response.status !== TOO_LARGE || !picture) return response
      learnIntentScreenshotCap(picture.length)
      const size = Math.round(picture.length / 1024)
      console.log(
        `[jarn-route] desktop-intent refused the screenshot (HTTP 413, ${size} KB); routing again without it`,
      )
      picture = ''
      return post()
    }
  }

  return {
    /** Returns undefined when the call failed; `routeFailureClass` then gives the reason. */
    async callRouteEdge(ask: string, options: RouteCallOptions = {}): Promise<Route | undefined> {
      const turn = routeTurnOf(ask, deps)
      if (!turn.ask) return fail(undefined)
      const check = networkState.allowsPaidCall()
      if (!check.ok) return fail(check.reason === 'offline' ? 'offline' : 'server')

      const { budgetMs = ROUTE_CALL_TIMEOUT_MS, deadlineAt, signal, screenshot = '' } = options
      const { preflight = startRoutePreflight(ask, deps, { deadlineAt, signal }) } = options
      const scope = createRequestScope({ budgetMs, deadlineAt, signal })
      try {
        const [context, projects, saved, picture] = await scope.wait(
          Promise.all([
            preflight.ready,
            routeKnownProjects(deps),
            routeSavedNames(deps),
            fitIntentScreenshot(screenshot),
          ]),
        )
        if (!context.identity) return fail('auth')
        const body = { ...turn, now: nowLine(), projects, saved, ...contextFields(context) }
        const send = sender(body, picture, context.identity.model, scope.signal)
        const outcome = await trace.span('route.model', undefined, () =>
          runEdgeCall({ send, signal, deadlineAt: scope.deadlineAt }),
        )
        if (!outcome.ok) return fail(outcome.cls)
        const reply = Object(await outcome.response?.json())
        if (reply.success === true) return parseRoute(reply, deps.isSettingsPane)
        return fail(classifyEdgeFailure({ status: outcome.response?.status, body: reply }))
      } catch (error) {
        if (!scope.signal.aborted) throw error
        return fail(signal?.aborted ? 'aborted' : 'timeout')
      } finally {
        scope.dispose()
      }
    },

    /** Why the router last could not be asked. */
    routeFailureClass: (): EdgeFailureClass | undefined => lastRouteFailure,
  }
}
