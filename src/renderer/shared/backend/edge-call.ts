import { isCaptivePortalResponse } from '../../../shared/backend/captive-portal.ts'
import { pause } from '../../../shared/util/pause.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { classifyEdgeFailure, EDGE_RETRY_POLICY, type EdgeFailureClass } from './edge-failure.ts'
import { type NetworkState, networkState } from './network-state.ts'

/** One attempt's response, in the shape of a fetch response. */
export interface EdgeResponse {
  ok: boolean
  status: number
  headers: { get(name: string): string | null }
  redirected: boolean
  /** The final address after redirects; may be empty. */
  url: string
  json(): Promise<unknown>
  text(): Promise<string>
}

interface EdgeCallOutcome {
  ok: boolean
  /** Absent on success. */
  cls?: EdgeFailureClass
  /** The last attempt's answer, if one came. */
  response?: EdgeResponse
  /** What the last attempt threw. */
  error?: unknown
  attempts: number
  replayed: boolean
}

export interface EdgeCallOptions {
  /** Makes one attempt. `token` is set after a refresh. */
  send(attempt: number, token?: string): Promise<EdgeResponse>
  state?: NetworkState
  now?: () => number
  sleep?(ms: number): Promise<unknown>
  signal?: AbortSignal
  /** Only for callers that hold the user's token themselves. */
  refreshToken?(): Promise<string | undefined>
  /** In ms since the epoch. It limits the waits; `send` must time out its own attempt. */
  deadlineAt?: number
}

const MAX_WAIT_MS = 5000
/** The minimum time that an attempt needs. */
const DEADLINE_MARGIN_MS = 250

/** The wait that the backend asks for; the header's form with a date is not read. */
function retryAfterMs(response: EdgeResponse | undefined): number | undefined {
  const seconds = Number.parseFloat(response?.headers.get('retry-after') ?? '')
  return seconds >= 0 ? seconds * 1000 : undefined
}

/** Calls the backend, and retries after transient failures. */
export async function runEdgeCall({
  send,
  state = networkState,
  now = Date.now,
  sleep = pause,
  signal = new AbortController().signal,
  refreshToken,
  deadlineAt = Number.POSITIVE_INFINITY,
}: EdgeCallOptions): Promise<EdgeCallOutcome> {
  const retries: Partial<Record<EdgeFailureClass, number>> = {}
  let attempts = 0
  let replayed = false
  let token: string | undefined

  while (true) {
    const answer: Pick<EdgeCallOutcome, 'response' | 'error'> = {}
    try {
      answer.response = await send(attempts, token)
    } catch (error) {
      answer.error = error
    }
    attempts += 1
    const { response, error } = answer

    if (response?.ok) {
      if (isCaptivePortalResponse(response)) {
        state.reportCaptivePortal()
        return { ok: false, cls: 'offline', response, attempts, replayed }
      }
      state.reportSuccess()
      return { ok: true, response, attempts, replayed }
    }

    const cls = classifyEdgeFailure({ status: response?.status, error, callerAborted: signal.aborted })
    state.reportFailure(cls)
    const failure = () => ({ ok: false, cls, ...answer, attempts, replayed })
    if (cls === 'aborted') return failure()

    const policy = EDGE_RETRY_POLICY[cls]
    if (policy.refreshAndReplay && !replayed && refreshToken) {
      replayed = true
      token = await refreshToken().catch(() => undefined)
      if (!token) return failure()
      continue
    }

    const used = retries[cls] ?? 0
    if (used >= policy.retries) return failure()
    const waitMs = Math.min(retryAfterMs(response) ?? policy.backoffMs, MAX_WAIT_MS)
    if (now() + waitMs + DEADLINE_MARGIN_MS > deadlineAt) return failure()
    retries[cls] = used + 1
    if (waitMs > 0) await untilAborted(sleep(waitMs), signal).catch(() => {})
    if (signal.aborted) return { ok: false, cls: 'aborted', attempts, replayed }
  }
}
