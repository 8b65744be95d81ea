import type { EdgeBridgeResult, EdgeCallRequest } from '../../shared/ipc/backend.ts'
import { edgeEndpoint } from '../config/function-address.ts'
import { createAbortableCalls } from './abortable-calls.ts'
import { discard, type EdgeClientDeps } from './call-frame.ts'
import { callEdgeJson, type EdgeCallSpec } from './calls.ts'

const MAX_REQUEST_ID = 64
const ROUTE_WARM_INTERVAL_MS = 60_000
const ROUTE_WARM_TIMEOUT_MS = 5000

export interface EdgeJsonClient {
  /** A call with an id aborts a running call with the same id. */
  call(request: EdgeCallRequest): Promise<EdgeBridgeResult>
  /** Warms the function up before use. Returns whether a request was sent and answered. */
  warm(): Promise<boolean>
  abort(requestId: unknown): boolean
}

/** A client of one function, for callers that stop their calls by id. */
export function createEdgeJsonClient(deps: EdgeClientDeps, spec: EdgeCallSpec): EdgeJsonClient {
  const { now = Date.now } = deps
  const calls = createAbortableCalls()
  let warmedAt = Number.NEGATIVE_INFINITY
  return {
    call(request) {
      const { requestId } = request
      const call = (signal?: AbortSignal) => callEdgeJson(request, deps, { signal }, spec)
      const named = typeof requestId === 'string' && requestId && requestId.length <= MAX_REQUEST_ID
      return named ? calls.run(requestId, call) : call()
    },
    async warm() {
      const endpoint = edgeEndpoint(deps.supabaseUrl, spec.fn)
      if (!endpoint || now() - warmedAt < ROUTE_WARM_INTERVAL_MS) return false
      warmedAt = now()
      try {
        const { fetchImpl = fetch } = deps
        const signal = AbortSignal.timeout(ROUTE_WARM_TIMEOUT_MS)
        discard(await fetchImpl(endpoint, { method: 'OPTIONS', signal }))
        return true
      } catch {
        return false
      }
    },
    abort: calls.abort,
  }
}
