/*
 * Sends a judge request to the backend function with the user's access token. A call builds the
 * body, gets a token, posts, and after a 401 may refresh the token and post once more. The
 * transport keeps one piece of state between calls: the time until which the backend counts as
 * having no judge. Before that time, calls are answered locally with the same 503 that the backend
 * gave.
 */
import { JUDGE_EDGE_UNCONFIGURED, type JudgeEdgeBody } from '../../../../shared/backend/protocol/judge.ts'
import { ASK_ID_RE } from '../../../../shared/loop/request.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import { discard, type EdgeClientDeps, edgeAuthHeaders } from '../../../backend/call-frame.ts'
import { functionAddress } from '../../../config/function-address.ts'
import { isProbability } from '../questions/registry.ts'
import {
  isLoopback,
  type JudgeCallMeta,
  type JudgeReply,
  type JudgeTransport,
  readJudgeReply,
} from './transport.ts'

const JUDGE_EDGE_TIMEOUT_MS = 8000
export const JUDGE_EDGE_UNCONFIGURED_MS = 300_000

/** Undefined for an address to which the user's token would travel unencrypted. */
function judgeEdgeUrl(supabaseUrl: string): string | undefined {
  // Plain HTTP is accepted for a loopback host alone. Any path in the configured address is
  // dropped, because the function address is built from the origin.
  const url = URL.parse(supabaseUrl)
  const isSafe = url && (url.protocol === 'https:' || (url.protocol === 'http:' && isLoopback(url)))
  return isSafe ? functionAddress(url.origin, 'desktop-judge') : undefined
}

/**
 * Both the status and the error code must match, so a 503 for another reason does not start the
 * hold.
 */
export const isUnconfigured = ({ status, body }: JudgeReply): boolean =>
  status === 503 && body?.error === JUDGE_EDGE_UNCONFIGURED

function edgeBody(request: JudgeEdgeBody['request'], meta: JudgeCallMeta): JudgeEdgeBody {
  const { battery, askId = '', mode } = meta
  // Values that are no probability are left out rather than failing the call: { a: 0.5, b: 2 } is
  // sent as { a: 0.5 }.
  const thresholds = Object.entries(meta.thresholds ?? {}).filter(([, value]) => isProbability(value))
  return {
    battery,
    ...(ASK_ID_RE.test(askId) && { askId }),
    mode,
    ...(thresholds.length > 0 && { thresholds: Object.fromEntries(thresholds) }),
    request,
  }
}

/** Calls the judge through the backend, as the signed-in user. */
export function createJudgeEdgeTransport(deps: EdgeClientDeps): JudgeTransport | undefined {
  const { supabaseAnonKey: apikey, now = Date.now } = deps
  const url = judgeEdgeUrl(deps.supabaseUrl)
  if (!url) return undefined
  let unconfiguredUntil = 0

  // The body is already a string, so the same one can be posted again with a fresh token.
  const call = async (body: string, signal: AbortSignal): Promise<JudgeReply> => {
    const post = (token: string) =>
      (deps.fetchImpl ?? fetch)(url, {
        method: 'POST',
        headers: { apikey, Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body,
        signal,
      })
    const { Authorization } = await untilAborted(edgeAuthHeaders(apikey, deps.getAccessToken), signal)
    const token = Authorization.slice('Bearer '.length)
    // Without a session the headers carry the public key as the bearer. It stands for no user, so
    // the call stops before anything is posted.
    if (token === apikey) throw new Error('signed-out')
    const response = await post(token)
    if (response.status !== 401) return readJudgeReply(response)
    discard(response)
    // A refresh that fails counts as no new token, and the caller then gets the 401 instead of the
    // refresh's error.
    const fresh = deps.refresh && (await untilAborted(deps.refresh(token), signal).catch(() => null))
    return fresh && fresh !== apikey ? readJudgeReply(await post(fresh)) : { status: 401, body: null }
  }

  return async (request, signal, meta) => {
    if (now() < unconfiguredUntil) return { status: 503, body: { error: JUDGE_EDGE_UNCONFIGURED } }
    // The eight seconds cover the whole call: getting the token, the first post, the refresh and
    // the second post.
    const bounded = AbortSignal.any([signal, AbortSignal.timeout(JUDGE_EDGE_TIMEOUT_MS)])
    const reply = await call(JSON.stringify(edgeBody(request, meta)), bounded)
    if (!isUnconfigured(reply)) return reply
    // Several calls may be under way when the first 503 arrives. That one logs the warning and
    // starts the hold; the later ones find the hold running and extend it silently.
    if (now() >= unconfiguredUntil) {
      console.warn(
        `[jarn-verdict] desktop-judge answered 503 "${JUDGE_EDGE_UNCONFIGURED}": its KESTOVA_API_KEY secret is missing or refused; batteries answer not_configured for ${JUDGE_EDGE_UNCONFIGURED_MS / 1000} s`,
      )
    }
    unconfiguredUntil = now() + JUDGE_EDGE_UNCONFIGURED_MS
    return reply
  }
}
