import type { z } from 'zod'
import { asObject, parseJson } from '../../src/shared/util/json.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import type { Call } from '../http/endpoint.ts'
import { isWebPage, LastingRefusal, Refusal } from '../http/refusal.ts'
import type { ServiceSettings } from '../settings.ts'

const TIMEOUT_MS = 30_000
const DETAIL_MAX = 300

/** What the vendor calls a voice that the account may not use, or that is gone. */
const VOICE_REFUSED = ['paid_plan_required', 'voice_not_found']

/** Returns a refusal that only the user can end, if the failure is one. */
function lastingRefusal(status: number, body: string, settingsPlace: string): LastingRefusal | undefined {
  const refusal = (reason: string, problem: string, remedy: string) =>
    new LastingRefusal(reason, problem, remedy, settingsPlace)
  if (isWebPage(body)) return undefined
  const code = String(asObject(asObject(parseJson(body))?.detail)?.status)
  if (VOICE_REFUSED.includes(code))
    return refusal(
      'speech_voice_refused',
      'The speech service refused the voice.',
      'Name another one in JARN_SPEECH_VOICE',
    )
  // A used-up account is refused with a 401 too.
  if (code === 'quota_exceeded' || status === 402)
    return refusal(
      'speech_no_credit',
      'The speech service’s account is out of credit.',
      'Top it up, or change JARN_SPEECH_KEY',
    )
  if (status === 401 || status === 403)
    return refusal('speech_key_refused', 'The speech service refused the key.', 'Check JARN_SPEECH_KEY')
  return undefined
}

function refusalFor(status: number, detail: string): Refusal {
  if (status === 429) return new Refusal(429, 'rate_limited', 'The speech service is rate limited.')
  if (status === 400 || status === 413 || status === 422)
    return new Refusal(400, 'speech_rejected', `The speech service rejected the request: ${detail}`)
  return new Refusal(503, 'speech_unavailable', `The speech service is unavailable: ${detail}`)
}

export interface SpeechUser {
  settings: Pick<ServiceSettings, 'speech' | 'settingsPlace' | 'log'>
}

/** Posts to the outside speech service and reads its reply. Every failure is thrown as a `Refusal`. */
export async function callSpeechService<T>(
  { signal }: Pick<Call, 'signal'>,
  { settings: { speech, settingsPlace, log } }: SpeechUser,
  request: { path: string; body?: FormData | object; read(response: Response): Promise<T> },
): Promise<T> {
  if (!speech)
    throw new LastingRefusal(
      'no_speech',
      'No speech service is set up.',
      'Put its key into JARN_SPEECH_KEY',
      settingsPlace,
    )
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
    const detail = messageOf(error).replaceAll(speech.key, '[key]')
    const refusal =
      lastingRefusal(status, detail, settingsPlace) ?? refusalFor(status, detail.slice(0, DETAIL_MAX))
    log(`the speech call failed (${refusal.reason}): ${refusal.message}`)
    throw refusal
  }
}

export const jsonOf =
  <T>(schema: z.ZodType<T>) =>
  async (response: Response): Promise<T> =>
    schema.parse(await response.json())
