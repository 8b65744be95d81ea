import type { MintedSecret } from '../../src/shared/ipc/voice.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { readSecretReply } from '../../src/shared/voice/line-session/secret-reply.ts'
import {
  CLIENT_SECRETS_PATH,
  clientSecretRequest,
  DEFAULT_REALTIME_MODEL,
  type LineSettings,
} from '../../src/shared/voice/line-session/secret-request.ts'
import { readVendorRefusal } from '../../src/shared/voice/line-session/vendor-refusal.ts'
import { isWebPage, LastingRefusal, Refusal } from '../http/refusal.ts'
import { SERVICE_DEFAULTS, type VoiceSettings } from '../settings.ts'

/** Shorter than the application's timeout, so that it learns the reason. */
const TIMEOUT_MS = 8000
const DETAIL_MAX = 300

/** Returns a refusal that only the user can end, if the failure is one. */
function lastingRefusal(
  status: number,
  body: string,
  { model, settingsPlace }: { model: string; settingsPlace: string },
): LastingRefusal | undefined {
  const refusal = (reason: string, problem: string, remedy: string) =>
    new LastingRefusal(reason, problem, remedy, settingsPlace)
  if (isWebPage(body)) return undefined
  const { lasting } = readVendorRefusal(body)
  if (lasting === 'region')
    return refusal(
      'voice_region',
      'Voice isn’t available in your country or region.',
      'Name another server in JARN_VOICE_URL',
    )
  // It comes with the status of a rate limit.
  if (lasting === 'credit')
    return refusal(
      'voice_no_credit',
      'Voice is out of OpenAI credit.',
      'Top up the API account, or change JARN_VOICE_KEY',
    )
  if (lasting === 'model' || status === 404)
    return refusal(
      'voice_model_unknown',
      'Jarn’s voice model isn’t available.',
      `Name another one than ${model} in JARN_VOICE_MODEL`,
    )
  if (status === 401 || status === 403)
    return refusal('voice_key_refused', 'The voice service refused the key.', 'Check JARN_VOICE_KEY')
  return undefined
}

function refusalFor(status: number, detail: string): Refusal {
  if (status === 429) return new Refusal(429, 'rate_limited', 'The voice service is rate limited.')
  return new Refusal(503, 'voice_unavailable', `The voice service is unavailable: ${detail}`)
}

/** Asks the outside voice service for the secret of one session. Every failure is thrown as a `Refusal`. */
export async function mintClientSecret(
  { key, url, model = DEFAULT_REALTIME_MODEL, voice }: VoiceSettings,
  line: Omit<LineSettings, 'model' | 'voice'>,
  signal: AbortSignal,
  log: (line: string) => void,
  settingsPlace = SERVICE_DEFAULTS.settingsPlace,
): Promise<MintedSecret> {
  let status = 0
  try {
    const response = await fetch(url.replace(/\/$/, '') + CLIENT_SECRETS_PATH, {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: JSON.stringify(clientSecretRequest({ ...line, model, voice })),
      // A redirect would take the key to another host.
      redirect: 'error',
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    })
    status = response.status
    if (!response.ok) throw new Error(await response.text())
    // A parse error would quote the body, which may hold a secret.
    const secret = readSecretReply(await response.json().catch(() => null), model)
    if (!secret) throw new Error('Its reply holds no secret.')
    return secret
  } catch (error) {
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
    // A server may quote the key in its error.
    const detail = messageOf(error).replaceAll(key, '[key]')
    const refusal =
      lastingRefusal(status, detail, { model, settingsPlace }) ??
      refusalFor(status, detail.slice(0, DETAIL_MAX))
    log(`the voice call failed (${refusal.reason}): ${refusal.message}`)
    throw refusal
  }
}
