import type { MintedSecret } from '../../src/shared/ipc/voice.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { readSecretReply } from '../../src/shared/voice/line-session/secret-reply.ts'
import {
  CLIENT_SECRETS_PATH,
  clientSecretRequest,
  DEFAULT_REALTIME_MODEL,
  type LineSettings,
} from '../../src/shared/voice/line-session/secret-request.ts'
import { Refusal } from '../http/refusal.ts'
import type { VoiceSettings } from '../settings.ts'

/** Shorter than the application's timeout, so that it learns the reason. */
const TIMEOUT_MS = 8000
const DETAIL_MAX = 300

function refusalFor(status: number, detail: string): Refusal {
  // The application would read a 401 as "signed out".
  if (status === 401 || status === 403)
    return new Refusal(503, 'voice_key_refused', 'The voice service refused JARN_VOICE_KEY.')
  if (status === 429) return new Refusal(429, 'rate_limited', 'The voice service is rate limited.')
  return new Refusal(503, 'voice_unavailable', `The voice service is unavailable: ${detail}`)
}

/** Asks the outside voice service for the secret of one session. Every failure is thrown as a `Refusal`. */
export async function mintClientSecret(
  { key, url, model = DEFAULT_REALTIME_MODEL, voice }: VoiceSettings,
  line: Omit<LineSettings, 'model' | 'voice'>,
  signal: AbortSignal,
  log: (line: string) => void,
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
    const refusal = refusalFor(status, messageOf(error).replaceAll(key, '[key]').slice(0, DETAIL_MAX))
    log(`the voice call failed (${refusal.reason}): ${refusal.message}`)
    throw refusal
  }
}
