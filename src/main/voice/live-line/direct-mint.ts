/*
 * Mints a secret straight at the voice service with a key from the environment, for use when
 * direct mode is on or the backend path falls back. Failures come back as an `error` value rather
 * than a rejection, with the key blanked out of quoted text.
 */
import type { VoiceStyle } from '../../../shared/ipc/settings.ts'
import type { RealtimeClientSecret } from '../../../shared/ipc/voice.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { readSecretReply } from '../../../shared/voice/line-session/secret-reply.ts'
import {
  CLIENT_SECRETS_PATH,
  clientSecretRequest,
  DEFAULT_REALTIME_MODEL,
} from '../../../shared/voice/line-session/secret-request.ts'
import type { Environment } from '../../config/configuration.ts'
import { type LineFacts, MINT_TIMEOUT_MS } from './token-edge.ts'

const DETAIL_MAX = 200

export interface DirectMintDeps {
  env: Environment
  releaseLocked: boolean
  realtimeUrl: string
  lineFacts(): LineFacts
  fetchImpl?: typeof fetch
}

/**
 * Only the exact value '1' counts, not 'true'. Besides choosing this path, the flag lets a release
 * use the general key.
 */
export const isDirectMode = (env: Environment) => env.JARN_REALTIME_DIRECT === '1'

function readKey({ env, releaseLocked }: DirectMintDeps): string | undefined {
  // The user may have set the general key for another program, so a release spends it only on request.
  const general = releaseLocked && !isDirectMode(env) ? undefined : env.OPENAI_API_KEY
  // With `||` a variable that is set but empty falls through to the next one.
  return env.JARN_OPENAI_API_KEY || env.OPENAI_VOICE_API_KEY || general
}

/** The development path: mints at the voice service itself, with a key from the environment. */
export async function mintDirect(
  deps: DirectMintDeps,
  reason: string,
  pttMode: boolean,
  voiceStyle: VoiceStyle,
): Promise<RealtimeClientSecret> {
  const { env, realtimeUrl, lineFacts, fetchImpl = fetch } = deps
  const key = readKey(deps)
  // This also guarantees that the key is not empty below, where replaceAll would otherwise insert
  // the marker between all characters.
  if (!key) return { error: 'missing_api_key' }
  const model = env.JARN_REALTIME_MODEL?.trim() || DEFAULT_REALTIME_MODEL
  const voice = env.JARN_REALTIME_VOICE
  // A failure goes to the page and its log, and may quote the key.
  const withoutKey = (text: string) => text.replaceAll(key, '[key]')
  try {
    const response = await fetchImpl(realtimeUrl + CLIENT_SECRETS_PATH, {
      method: 'POST',
      headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(clientSecretRequest({ ...lineFacts(), model, voice, voiceStyle, pttMode })),
      signal: AbortSignal.timeout(MINT_TIMEOUT_MS),
    })
    const text = await response.text()
    // The key is replaced before the text is cut. Cutting first could split a key at character 200
    // and leave a piece that no longer matches.
    if (!response.ok) return { error: `${response.status} ${withoutKey(text).slice(0, DETAIL_MAX)}`.trim() }
    const secret = readSecretReply(parseJson(text), model)
    if (!secret) return { error: 'malformed_response' }
    console.log(`[jarn-realtime] client secret minted on the direct path (${reason})`)
    return secret
  } catch (error) {
    // Timeouts and lost connections end here, as does a failure while the body is read.
    return { error: `request_failed ${withoutKey(messageOf(error))}` }
  }
}
