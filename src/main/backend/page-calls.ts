import {
  ANSWER_ABORT_CHANNEL,
  ANSWER_CALL_CHANNEL,
  type EdgeCallRequest,
  ROUTE_ABORT_CHANNEL,
  ROUTE_CALL_CHANNEL,
  ROUTE_WARM_CHANNEL,
} from '../../shared/ipc/backend.ts'
import type { EdgeClientDeps } from './call-frame.ts'
import type { EdgeCallSpec } from './calls.ts'
import { createEdgeJsonClient, type EdgeJsonClient } from './function-client.ts'
import type { HandleChannel } from './page-channel.ts'

const ROUTE_SPEC: EdgeCallSpec = { fn: 'desktop-intent', timeoutMs: 20_000, maxReplyBytes: 2_000_000 }
const ANSWER_SPEC: EdgeCallSpec = { fn: 'desktop-answer', timeoutMs: 60_000, maxReplyBytes: 4_000_000 }
const ANSWER_NEXT_SPEC: EdgeCallSpec = { ...ANSWER_SPEC, fn: 'desktop-answer-next' }

const readRequest = (request: unknown) => Object(request) as EdgeCallRequest

/** Lets pages call the router. Returns the client, for the main process's own calls. */
export function registerRouteIpc(handle: HandleChannel, deps: EdgeClientDeps): EdgeJsonClient {
  const router = createEdgeJsonClient(deps, ROUTE_SPEC)
  handle(ROUTE_CALL_CHANNEL, (_event, request) => router.call(readRequest(request)))
  handle(ROUTE_WARM_CHANNEL, () => router.warm())
  handle(ROUTE_ABORT_CHANNEL, (_event, requestId) => router.abort(requestId))
  return router
}

interface AnswerIpcDeps extends EdgeClientDeps {
  /** Whether the debug server staged this ask: then, once, the next version of the function answers it. */
  takeStagingGrant(request: EdgeCallRequest): boolean
}

/** Lets pages call the answer function. Returns the client, for the main process's own calls. */
export function registerAnswerIpc(handle: HandleChannel, deps: AnswerIpcDeps): EdgeJsonClient {
  const answers = createEdgeJsonClient(deps, ANSWER_SPEC)
  const staged = createEdgeJsonClient(deps, ANSWER_NEXT_SPEC)
  handle(ANSWER_CALL_CHANNEL, (_event, given) => {
    const request = readRequest(given)
    return (deps.takeStagingGrant(request) ? staged : answers).call(request)
  })
  handle(ANSWER_ABORT_CHANNEL, (_event, requestId) => answers.abort(requestId) || staged.abort(requestId))
  return answers
}
