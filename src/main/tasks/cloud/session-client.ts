/*
 * Sends a session request to the service and turns the result into a checked reply or an error.
 * SessionOver tells the caller that this session cannot go on, while other failures keep their own
 * error types.
 */
import type {
  WorkerSessionReply,
  WorkerSessionRequest,
} from '../../../shared/backend/protocol/worker-session.ts'
import { oneOf, textOr } from '../../../shared/util/json.ts'
import type { EdgeClientDeps } from '../../backend/call-frame.ts'
import { callEdgeJson } from '../../backend/calls.ts'
import { failureOf } from '../worker/turns/turn-client.ts'
import { BackgroundTurnError } from '../worker/turns/turn-error.ts'

const SPEC = { fn: 'desktop-worker-session', timeoutMs: 2 * 60_000, maxReplyBytes: 8_000_000 }
const UNKNOWN_FUNCTION = 404
const GONE = 410

/** The session has ended, or the service does not know it. */
export class SessionOver extends Error {
  override readonly name = 'SessionOver'
}

export type CallSession = (request: WorkerSessionRequest, signal?: AbortSignal) => Promise<WorkerSessionReply>

/** Returns the function that operates the cloud sessions of the signed-in user. */
export const createSessionClient =
  (access: EdgeClientDeps): CallSession =>
  async (request, signal = new AbortController().signal) => {
    const result = await callEdgeJson({ body: request }, access, { signal }, SPEC)
    // Checked before the status, so an aborted call ends with the abort reason and is not taken
    // for an ended session.
    signal.throwIfAborted()
    // A service without such sessions.
    if (result.status === UNKNOWN_FUNCTION && request.op === 'start')
      return { provider: 'local', reason: 'not_configured' }
    // A 404 to a start was handled above, so here it belongs to a request about an existing
    // session and means the same as 410.
    if (result.status === GONE || result.status === UNKNOWN_FUNCTION)
      throw new SessionOver('The cloud session has ended.')
    if (!result.ok) throw failureOf(result)
    const provider = oneOf(['local', 'managed'] as const, result.body?.provider)
    if (!provider)
      throw new BackgroundTurnError('The AI service sent an unusable reply.', {
        status: 502,
        retryable: true,
      })
    // The checked provider and reason come after the spread so that they replace the raw values;
    // the other fields pass through as received.
    return { ...(result.body as object), provider, reason: textOr(result.body?.reason, '') }
  }
