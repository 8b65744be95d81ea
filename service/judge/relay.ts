/*
 * Forwards a request for verdicts to an outside judge and returns its validated answers. Network
 * errors, bad statuses and malformed replies all meet after the `try`, where the timeout and the
 * last status seen select the refusal that is logged and thrown. A caller that has gone away gets
 * a 499 without a log line.
 */
import {
  JUDGE_EDGE_UNCONFIGURED,
  JUDGE_IMAGES_HEADER,
  JudgeAnswers,
  type JudgeRequest,
} from '../../src/shared/backend/protocol/judge.ts'
import { Refusal } from '../http/refusal.ts'
import type { JudgeSettings } from '../settings.ts'

const TIMEOUT_MS = 7000

function refusalFor(status: number): Refusal {
  // The application would read a 401 as "signed out".
  if (status === 401 || status === 403)
    return new Refusal(503, JUDGE_EDGE_UNCONFIGURED, 'The verdict provider refused KESTOVA_API_KEY.')
  if (status === 429) return new Refusal(429, 'rate_limited', 'The verdict provider is rate limited.')
  return new Refusal(502, 'judge_unavailable', `The verdict provider gave no answers (status ${status}).`)
}

/** Posts to the outside judge. Every failure is thrown as a `Refusal`, which never quotes the provider. */
export async function relayToJudge(
  request: JudgeRequest,
  judge: JudgeSettings,
  log: (line: string) => void,
  signal: AbortSignal,
): Promise<JudgeAnswers> {
  const timeout = AbortSignal.timeout(TIMEOUT_MS)
  // Stays 0 when no response arrived, which `refusalFor` turns into a 502.
  let status = 0
  try {
    const response = await fetch(judge.url, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${judge.key}`,
        'content-type': 'application/json',
        ...(request.assets && { [JUDGE_IMAGES_HEADER]: 'true' }),
      },
      body: JSON.stringify(request),
      // A redirect would take the key to another host.
      redirect: 'error',
      signal: AbortSignal.any([signal, timeout]),
    })
    status = response.status
    const text = await response.text()
    if (response.ok) return JudgeAnswers.parse(JSON.parse(text))
  } catch {
    // The fetch also stops at the timeout, so the caller's own signal has to be asked who ended
    // it.
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
  }
  // The time limit covers the body too: a 200 whose text stalls past 7 s becomes a 504.
  const refusal = timeout.aborted
    ? new Refusal(504, 'judge_timeout', 'The verdict provider did not answer in time.')
    : refusalFor(status)
  log(`the verdict call failed (${refusal.reason}): ${refusal.message}`)
  throw refusal
}
