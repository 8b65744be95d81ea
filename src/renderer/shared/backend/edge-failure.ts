/** Why a backend call failed, as far as it affects what to do next. */
export type EdgeFailureClass =
  /** The caller stopped the call. */
  | 'aborted'
  /** The backend refused the user's token. */
  | 'auth'
  | 'rate-limit'
  | 'timeout'
  | 'server'
  /** The backend refused the request itself. */
  | 'client'
  /** An answer came that can't be used. */
  | 'bad-response'
  /** No answer came at all. */
  | 'offline'

interface EdgeRetryPolicy {
  /** How many retries this class allows within one call. */
  retries: number
  /** The wait before such an attempt when the backend names none. */
  backoffMs: number
  /** Whether a fresh token is tried first. */
  refreshAndReplay: boolean
  /** Whether this failure indicates a network problem. */
  networkSignal: boolean
}

const NEVER_AGAIN: EdgeRetryPolicy = {
  retries: 0,
  backoffMs: 0,
  refreshAndReplay: false,
  networkSignal: false,
}

export const EDGE_RETRY_POLICY: Readonly<Record<EdgeFailureClass, EdgeRetryPolicy>> = {
  aborted: NEVER_AGAIN,
  auth: { ...NEVER_AGAIN, refreshAndReplay: true },
  'rate-limit': { ...NEVER_AGAIN, retries: 1, backoffMs: 1500 },
  // The user has waited long enough.
  timeout: { ...NEVER_AGAIN, networkSignal: true },
  server: { ...NEVER_AGAIN, retries: 1, backoffMs: 400, networkSignal: true },
  client: NEVER_AGAIN,
  'bad-response': { ...NEVER_AGAIN, retries: 1, backoffMs: 200 },
  offline: { ...NEVER_AGAIN, retries: 1, backoffMs: 300, networkSignal: true },
}

export interface EdgeFailure {
  /** The HTTP status, when there was a response. */
  status?: number
  /** The answer's JSON. */
  body?: unknown
  /** What was thrown when no answer came. */
  error?: unknown
  callerAborted?: boolean
}

const TIMEOUT_WORDS = /time ?out|timed ?out/i
const UNREADABLE_WORDS = /unexpected token|json/i

function statusWord(body: unknown): string {
  const { status, error, code } = Object(body)
  return String(status ?? error ?? code ?? '').toLowerCase()
}

export function classifyEdgeFailure({
  status = 0,
  body,
  error,
  callerAborted,
}: EdgeFailure): EdgeFailureClass {
  if (callerAborted) return 'aborted'
  if (status === 401 || status === 403) return 'auth'
  if (status === 429 || status === 529 || /^rate[_-]limited$/.test(statusWord(body))) return 'rate-limit'
  if (status === 408 || status === 504) return 'timeout'
  if (status >= 500) return 'server'
  if (status >= 400) return 'client'
  if (status >= 200 && status < 300) return 'bad-response'

  const { name, message = String(error) } = Object(error)
  if (name === 'TimeoutError' || TIMEOUT_WORDS.test(message)) return 'timeout'
  if (name === 'AbortError') return 'aborted'
  if (name === 'SyntaxError' || UNREADABLE_WORDS.test(message)) return 'bad-response'
  return 'offline'
}
