import type { z } from 'zod'
import { messageOf } from '../../src/shared/util/message-of.ts'
import type { Call } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'
import type { ServiceSettings } from '../settings.ts'

const TIMEOUT_MS = 30_000
const DETAIL_MAX = 300

function refusalFor(status: number, detail: string): Refusal {
  // The application would read a 401 as "signed out".
  if (status === 401 || status === 403)
    return new Refusal(503, 'speech_key_refused', 'The speech service refused JARN_SPEECH_KEY.')
  if (status === 429) return new Refusal(429, 'rate_limited', 'The speech service is rate limited.')
  if (status === 400 || status === 413 || status === 422)
    return new Refusal(400, 'speech_rejected', `The speech service rejected the request: ${detail}`)
  return new Refusal(503, 'speech_unavailable', `The speech service is unavailable: ${detail}`)
}

export interface SpeechUser {
  settings: Pick<ServiceSettings, 'speech' | 'log'>
}

/** Posts to the outside speech service and reads its reply. Every failure is thrown as a `Refusal`. */
export async function callSpeechService<T>(
  { signal }: Pick<Call, 'signal'>,
  { settings: { speech, log } }: SpeechUser,
  request: { path: string; body?: FormData | object; read(response: Response): Promise<T> },
): Promise<T> {
  if (!speech)
    throw new Refusal(503, 'no_speech', 'No speech service is set: put JARN_SPEECH_KEY into service/.env.')
  const { path, body = {}, read } = request
  const isForm = body instanceof FormData
  let status = 0
  try {
    const response = await fetch(speech.url.replace(/\/$/, '') + path, {
      method: 'POST',
      headers: { 'xi-api-key': speech.key, ...(!isForm && { 'content-type': 'application/json' }) },
      body: isForm ? body : JSON.stringify(body),
      // A redirect would take the key to another host.
      redirect: 'error',
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    })
    status = response.status
    if (!response.ok) throw new Error(await response.text())
    return await read(response)
  } catch (error) {
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
    // A server may quote the key in its error.
    const refusal = refusalFor(status, messageOf(error).replaceAll(speech.key, '[key]').slice(0, DETAIL_MAX))
    log(`the speech call failed (${refusal.reason}): ${refusal.message}`)
    throw refusal
  }
}

export const jsonOf =
  <T>(schema: z.ZodType<T>) =>
  async (response: Response): Promise<T> =>
    schema.parse(await response.json())
