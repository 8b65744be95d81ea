/*
 * Turns a `Refusal` into a reply in the error shape that the path calls for. The body differs
 * between OAuth, other sign-in and remaining paths, while the status and the retry header are
 * handled alike.
 */
import type { AuthRefusal } from '../../src/shared/backend/protocol/accounts.ts'
import type { ServiceRefusal } from '../../src/shared/backend/protocol/common.ts'
import { json, type Reply } from './endpoint.ts'
import { LastingRefusal, type Refusal } from './refusal.ts'

export function refusalBody(refusal: Refusal): ServiceRefusal {
  // The wait is given twice, in milliseconds and in seconds, where 1500 becomes 1.5.
  const { reason, message, retryAfterMs } = refusal
  return {
    success: false,
    error: reason,
    kind: reason,
    ...(refusal instanceof LastingRefusal && { lasting: true }),
    message,
    ...(retryAfterMs !== undefined && { retryAfterMs, retry_after: retryAfterMs / 1000 }),
  }
}

/** The sign-in paths have error bodies of their own. */
export function refusalReply(path: string, refusal: Refusal): Reply {
  const { status, reason, message, retryAfterMs } = refusal
  // Tested first, because these paths begin with "/auth/" too.
  const body = path.startsWith('/auth/v1/oauth/')
    ? { error: reason, error_description: message }
    : path.startsWith('/auth/')
      ? ({ code: status, error_code: reason, msg: message } satisfies AuthRefusal)
      : refusalBody(refusal)
  const reply = json(body, status)
  // The header takes whole seconds. Rounding up keeps the caller from returning too early: 1500 ms
  // gives 2.
  if (retryAfterMs !== undefined) reply.headers!['retry-after'] = String(Math.ceil(retryAfterMs / 1000))
  return reply
}
