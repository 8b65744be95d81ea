/*
 * Sends one judge request through the given transport and folds replies and thrown errors into a
 * single status. Replies are classified by resultOf, errors by the catch block of callJudge, so
 * callers branch on `status` instead of catching.
 */
import { JudgeAnswers, type JudgeRequest } from '../../../../shared/backend/protocol/judge.ts'
import type { VerdictStatus } from '../../../../shared/safety/run-verdict.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import { isUnconfigured } from '../transports/edge.ts'
import { isTransientTransportError, transportErrorTag } from '../transports/errors.ts'
import type { JudgeCallMeta, JudgeReply, JudgeTransport } from '../transports/transport.ts'

type CallResult =
  ({ status: 'ok' } & JudgeAnswers) | { status: Exclude<VerdictStatus, 'ok'>; detail?: string }

function resultOf(reply: JudgeReply, modelPin: string): CallResult {
  const { status, body } = reply
  // Tested before the status codes, which would otherwise classify such a reply as a plain
  // failure.
  if (isUnconfigured(reply)) return { status: 'not_configured' }
  if (status === 429) return { status: 'rate_limited' }
  if (status !== 200)
    return { status: status === 504 ? 'timeout' : 'transport_error', detail: `http_${status}` }
  // A reply that names no model is taken as the pinned one.
  const { data } = JudgeAnswers.safeParse(body)
  // The calibration says nothing about another model.
  if (!data || (data.model ?? modelPin) !== modelPin) return { status: 'invalid_response' }
  return { status: 'ok', ...data }
}

/** Makes one call, and a second after a dropped connection. Never rejects. */
export async function callJudge(
  transport: JudgeTransport,
  request: JudgeRequest,
  signal: AbortSignal,
  meta: JudgeCallMeta,
): Promise<CallResult> {
  const send = async () => {
    // Runs before each attempt, so an abort during the first prevents the second.
    signal.throwIfAborted()
    return untilAborted(transport(request, signal, meta), signal)
  }
  try {
    // Only thrown errors are retried; a 503 reply resolves and becomes `http_503`.
    const reply = await send().catch((error) => {
      if (!isTransientTransportError(error)) throw error
      return send()
    })
    return resultOf(reply, request.model)
  } catch (error) {
    // An abort whose reason is a TimeoutError is classified by its error tag below.
    if (signal.aborted && signal.reason?.name !== 'TimeoutError') return { status: 'aborted' }
    const detail = transportErrorTag(error)
    return { status: detail === 'timeout' ? 'timeout' : 'transport_error', detail }
  }
}
