import type { EdgeBridgeResult, EdgeCallRequest } from '../../../shared/ipc/backend.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import type { EdgeResponse } from './edge-call.ts'
import { deadlineError, stoppedError } from './request-scope.ts'

/** One of the bridge's channels to a backend function. */
export interface EdgeBridge {
  call(request: EdgeCallRequest): Promise<EdgeBridgeResult>
  abort(requestId: string): Promise<boolean>
}

/** Converts the main process's answer to a response. Throws when the backend gave none. */
export function routeBridgeResponse(result: EdgeBridgeResult): EdgeResponse {
  const { status, body, error = 'no-reply', captivePortal, retryAfterMs } = result
  if (!(status >= 100 && status <= 599)) {
    if (error === 'timeout') throw deadlineError()
    if (error === 'aborted') throw stoppedError()
    throw new TypeError(`route bridge: ${error}`)
  }
  const headers = new Headers({ 'Content-Type': captivePortal ? 'text/html' : 'application/json' })
  if (retryAfterMs !== undefined) headers.set('Retry-After', String(retryAfterMs / 1000))
  return {
    // Any other success status means that something other than the function answered.
    ok: status === 200,
    status,
    headers,
    redirected: false,
    url: '',
    json: async () => body ?? undefined,
    text: async () => (body ? JSON.stringify(body) : ''),
  }
}

/** Makes one attempt; an abort ends it in the main process too. */
export async function postEdge(
  bridge: EdgeBridge,
  request: Omit<EdgeCallRequest, 'requestId'>,
  signal: AbortSignal,
): Promise<EdgeResponse> {
  signal.throwIfAborted()
  const requestId = crypto.randomUUID()
  const stop = () => void bridge.abort(requestId).catch(() => {})
  signal.addEventListener('abort', stop, { once: true })
  try {
    return routeBridgeResponse(await untilAborted(bridge.call({ ...request, requestId }), signal))
  } finally {
    signal.removeEventListener('abort', stop)
  }
}
