/*
 * Calls a backend function over HTTP and turns the outcome into a plain result. callEdgeJson sets
 * the time limit, checks the configuration, sends the request through fetchAuthed and hands the
 * response to readAnswer. That one first sorts out replies that a portal or proxy sent, then reads
 * a stream or a JSON body up to the size in the call's spec. Failures without a usable HTTP status
 * get status 0 and a name in the error field.
 */
import { isCaptivePortalResponse } from '../../shared/backend/captive-portal.ts'
import type { EdgeBridgeResult, EdgeCallRequest } from '../../shared/ipc/backend.ts'
import { edgeEndpoint } from '../config/function-address.ts'
import { discard, type EdgeClientDeps, fetchAuthed } from './call-frame.ts'
import { limitCall } from './call-limit.ts'
import { modelTierHeaders } from './model-tier.ts'
import { ReplyTooLarge, readJsonObject, readNdjsonReply } from './reply-text.ts'

export interface EdgeCallSpec {
  /** The function's path, such as "desktop-loop/loop". */
  fn: string
  /**
   * Covers the whole call, including the reading of the reply, and not just the wait for its first
   * byte.
   */
  timeoutMs: number
  maxReplyBytes: number
}

const MAX_REPLY_BYTES = 8_000_000
const REFUSALS = [401, 403]

export const LOOP_SPEC: EdgeCallSpec = {
  fn: 'desktop-loop/loop',
  timeoutMs: 60_000,
  maxReplyBytes: MAX_REPLY_BYTES,
}
export const LEARN_SPEC: EdgeCallSpec = {
  fn: 'desktop-loop/learn',
  timeoutMs: 30_000,
  maxReplyBytes: MAX_REPLY_BYTES,
}

interface EdgeCallOptions {
  signal?: AbortSignal
  /** The caller's signal enforces a deadline, so the function's own timeout is not applied. */
  ownDeadline?: boolean
  /** Called with the length of the request. */
  onSend?(length: number): void
  /** Called with each piece of the answer's text as it streams. */
  onDelta?(text: string): void
}

interface EdgeReply extends EdgeBridgeResult {
  ms: number
}

const noAnswer = (error: string): EdgeBridgeResult => ({ ok: false, status: 0, body: null, error })

/** The header holds seconds or a date. */
function readRetryAfter({ headers }: Response): number | undefined {
  const text = headers.get('retry-after') ?? ''
  // So 1.5 gives 1500, and a date gives the time left until then. A missing header is an empty
  // text here, which parses to NaN like any other unreadable value and becomes undefined. A past
  // date is raised to 0.
  const ms = /^\s*[\d.]+\s*$/.test(text) ? Number(text) * 1000 : Date.parse(text) - Date.now()
  return Number.isFinite(ms) ? Math.max(ms, 0) : undefined
}

async function readAnswer(
  response: Response,
  endpoint: string,
  maxBytes: number,
  onDelta: EdgeCallOptions['onDelta'],
): Promise<EdgeBridgeResult> {
  const { status } = response
  // Has to come before the body is read, because a portal can answer with status 200 and its page
  // would be taken for the backend's reply.
  if (isCaptivePortalResponse(response, new URL(endpoint).hostname)) {
    discard(response)
    return { ok: false, status, body: null, captivePortal: true }
  }
  const type = response.headers.get('content-type') ?? ''
  // A company's proxy refuses with a page, the backend with JSON. The user's sign-in is fine.
  if (REFUSALS.includes(status) && type.includes('text/html')) {
    discard(response)
    return noAnswer('blocked')
  }
  if (type.includes('application/x-ndjson')) {
    const answer = await readNdjsonReply(response, maxBytes, onDelta)
    if (!answer) return noAnswer('incomplete')
    // Success depends on the status that readNdjsonReply returns, because the HTTP status goes out
    // before a stream has run its course.
    return { ok: answer.status >= 200 && answer.status < 300 && answer.body !== null, ...answer }
  }
  // A body of null makes even a 200 a failure, so a caller that sees ok also has a body.
  const body = await readJsonObject(response, maxBytes)
  const retryAfterMs = readRetryAfter(response)
  return {
    ok: response.ok && body !== null,
    status,
    body,
    ...(retryAfterMs !== undefined && { retryAfterMs }),
  }
}

/** Calls a backend function as the signed-in user. Never rejects. */
export async function callEdgeJson(
  { body, model }: EdgeCallRequest,
  deps: EdgeClientDeps,
  { signal, ownDeadline, onSend, onDelta }: EdgeCallOptions,
  { fn, timeoutMs, maxReplyBytes }: EdgeCallSpec,
): Promise<EdgeReply> {
  const began = performance.now()
  // ownDeadline counts only together with a signal. Without one the spec's timeout stays, so that
  // the call still has a limit.
  const limit = limitCall(ownDeadline && signal ? undefined : timeoutMs, signal)
  const call = async () => {
    const endpoint = edgeEndpoint(deps.supabaseUrl, fn)
    if (!endpoint || !deps.supabaseAnonKey) return noAnswer('not-configured')
    const sent = JSON.stringify(body)
    onSend?.(sent.length)
    const response = await fetchAuthed(deps, endpoint, {
      headers: {
        'Content-Type': 'application/json',
        Accept: onDelta ? 'application/x-ndjson, application/json' : 'application/json',
        ...modelTierHeaders(model),
      },
      body: sent,
      signal: limit.signal,
    })
    // An oversized reply is handled here because the response's status is still at hand. Other
    // errors go on to the catch below.
    return readAnswer(response, endpoint, maxReplyBytes, onDelta).catch((error) => {
      if (!(error instanceof ReplyTooLarge)) throw error
      return { ...noAnswer('too-large'), status: response.status }
    })
  }
  // An error counts as a network failure unless the time limit or the caller had ended the call by
  // then.
  const result = await call().catch(() => noAnswer(limit.endedBy() ?? 'network'))
  // Reached after failures too, because the catch above absorbs them. Otherwise the timer would
  // stay pending until the limit.
  limit.release()
  return { ...result, ms: Math.round(performance.now() - began) }
}
