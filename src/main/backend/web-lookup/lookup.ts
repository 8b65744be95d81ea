/*
 * Sends a query to the backend as the user and returns the reply as text for a model. The outcome
 * is sorted in a fixed order: an abort first, then a missing sign-in, then other failures, and
 * last a reply without readable text. Apart from the abort, these cases become a WebLookupError
 * whose reason callers can tell apart.
 */
import { type LookupRequest, WEB_QUERY_MAX } from '../../../shared/backend/protocol/lookups.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import type { CallAsUser } from '../call-as-user.ts'
import { formatWebLookupOutput } from './format.ts'

const WEB_LOOKUP_TIMEOUT_MS = 20_000

/** The message is for the model or the user, and says what to do instead. */
export class WebLookupError extends Error {
  readonly reason: 'signed-out' | 'empty' | 'failed'

  constructor(reason: WebLookupError['reason'], message: string) {
    super(message)
    this.reason = reason
  }
}

export type WebLookup = (query: string, signal: AbortSignal) => Promise<string>

/** Searches the web for a model. The function rejects with a `WebLookupError`, or when its signal aborts. */
export const createWebLookupClient =
  (callAsUser: CallAsUser): WebLookup =>
  async (query, signal) => {
    signal.throwIfAborted()
    const ask = cutCharsSafe(query, WEB_QUERY_MAX)
    const request: LookupRequest = {
      ask,
      mode: 'lookup',
      surface: 'desktop',
      clientTime: new Date().toISOString(),
    }
    const timeoutMs = WEB_LOOKUP_TIMEOUT_MS
    const { ok, status, body, error } = await callAsUser('desktop-answer', request, { timeoutMs, signal })
    // An abort during the call surfaces as an abort, not as a failed search.
    signal.throwIfAborted()
    if (error === 'signed-out')
      throw new WebLookupError(error, 'Sign in to Jarn to search the web from a background task.')
    if (status === 401 || status === 403)
      throw new WebLookupError('signed-out', 'Sign in to Jarn again to search the web.')
    // A reply with status 200 is read even when ok is false; the text found in it decides below.
    if (!ok && status !== 200) {
      // A status of 0 gives way to the error in the message.
      const why = `Web search is unavailable right now (${status || error}). Use the browser for this one.`
      throw new WebLookupError('failed', why)
    }
    const text = formatWebLookupOutput(ask, body)
    if (!text)
      throw new WebLookupError('empty', 'Web search returned nothing readable. Use the browser for this one.')
    return text
  }
