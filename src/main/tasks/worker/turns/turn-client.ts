/*
 * Sends one model turn of a background worker to the edge function and checks what comes back. A
 * usable body is rebuilt field by field into a WorkerTurnResponse; anything else is thrown as a
 * BackgroundTurnError. Nothing is retried here: the error's status, retryable flag and requested
 * wait carry what withRetries needs to decide.
 */
import { lastingMessageOf } from '../../../../shared/backend/lasting-refusal.ts'
import type { WorkerTurnResponse, WorkLeft } from '../../../../shared/backend/protocol/worker-turn.ts'
import type { EdgeBridgeResult } from '../../../../shared/ipc/backend.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import type { EdgeClientDeps } from '../../../backend/call-frame.ts'
import { callEdgeJson } from '../../../backend/calls.ts'
import { modelTierHeaderValue } from '../../../backend/model-tier.ts'
import type { WorkerTurn } from '../options.ts'
import { BackgroundTurnError } from './turn-error.ts'

const SPEC = { fn: 'desktop-worker-turn', timeoutMs: 10 * 60_000, maxReplyBytes: 8_000_000 }
const SPOKEN_MAX = 300
const LEFT_MAX = 1000
const TIMED_OUT = 504
/**
 * These 4xx statuses can pass with time; 5xx statuses are handled by a range check in failureOf.
 */
const RETRYABLE = [408, 409, 425, 429]

const isSuccess = (value: unknown): value is WorkerTurnResponse['success'] =>
  value === 'done' || value === 'partial' || value === 'failed'

/**
 * An empty text or an unknown reason drops the whole note instead of failing the turn.
 */
function leftOf(value: unknown): WorkLeft | undefined {
  const { what, why } = asObject(value) ?? {}
  const isKnown = why === 'open' || why === 'tried' || why === 'user'
  return typeof what === 'string' && what && isKnown ? { what: what.slice(0, LEFT_MAX), why } : undefined
}

function responseOf(body: JsonObject): WorkerTurnResponse | undefined {
  const { content, stopReason, model, usage, spoken, success } = body
  const left = leftOf(body.left)
  // Content is the one required field. Without an array the reply is unusable, and the caller
  // throws a retryable 502.
  if (!Array.isArray(content)) return undefined
  const counts = asObject(usage) ?? {}
  // A negative count becomes 0, so bad usage data can't lower a running total.
  const count = (name: string) => Math.max(0, numberOr(counts[name], 0))
  return {
    content: content.filter((block) => typeof asObject(block)?.type === 'string'),
    stopReason: textOr(stopReason, ''),
    model: textOr(model, ''),
    usage: {
      inputTokens: count('inputTokens'),
      outputTokens: count('outputTokens'),
      costUsd: count('costUsd'),
    },
    ...(typeof spoken === 'string' && spoken && { spoken: spoken.slice(0, SPOKEN_MAX) }),
    ...(isSuccess(success) && { success }),
    ...(left && { left }),
  }
}

export function failureOf({
  status,
  body,
  error,
  captivePortal,
  retryAfterMs,
}: EdgeBridgeResult): BackgroundTurnError {
  const message = textOr(body?.message, '')
  // This comes before the status checks, and the error carries no status, so withRetries applies
  // its offline allowance instead of the attempt limit.
  if (captivePortal || error === 'network' || error === 'blocked' || error === 'aborted')
    return new BackgroundTurnError(
      'The AI service could not be reached. Check the connection, then try again.',
      {
        retryable: true,
      },
    )
  // The 504 is set here so that a timeout uses up attempts and isn't mistaken for a lost
  // connection.
  if (error === 'timeout')
    return new BackgroundTurnError('The AI service took too long to answer.', {
      status: TIMED_OUT,
      retryable: true,
    })
  if (status === 401 || status === 403)
    return new BackgroundTurnError('Sign in to Jarn, then try again.', { status, retryable: false })
  // A lasting refusal is final even with a 5xx status. Otherwise 503 and 429 may be retried, while
  // 400 may not. A wait given in the body wins over the one from the bridge.
  return new BackgroundTurnError(message || `The AI service refused the request (${error ?? status}).`, {
    status,
    retryable: !lastingMessageOf(body) && (status >= 500 || RETRYABLE.includes(status)),
    retryAfterMs: numberOr(body?.retryAfterMs, retryAfterMs),
  })
}

/** Returns the model turn of every background worker, which the service runs for the signed-in user. */
export const createWorkerTurn =
  (access: EdgeClientDeps): WorkerTurn =>
  async (request, signal) => {
    const result = await callEdgeJson(
      { body: request, model: modelTierHeaderValue() },
      access,
      { signal },
      SPEC,
    )
    // An abort during the call must surface as the abort itself; failureOf would turn it into a
    // retryable connection failure.
    signal.throwIfAborted()
    const response = result.ok && result.body ? responseOf(result.body) : undefined
    if (response) return response
    if (result.ok)
      throw new BackgroundTurnError('The AI service sent an unusable reply.', {
        status: 502,
        retryable: true,
      })
    throw failureOf(result)
  }
