import type { Call, Reply } from '../http/endpoint.ts'
import { callSpeechService, type SpeechUser } from './relay.ts'

/** "Eldrin", which the accounts of paying users may use. */
export const DEFAULT_VOICE = '6WwXjDDEMyNmFG95zycZ'
const QUICK_MODEL = 'eleven_flash_v2_5'
const EXPRESSIVE_MODEL = 'eleven_multilingual_v2'
const CHILL = { stability: 0.6, speed: 1 }
const ENERGETIC = { stability: 0.35, speed: 1.1 }

interface SpokenText {
  text: string
  /** "energetic", or else calm. */
  style: string
  expressive: boolean
  previous_text?: string
  next_text?: string
}

/** Has the outside speech service read a text aloud. The reply names the model, the voice and the style. */
export function readAloud(
  call: Pick<Call, 'signal'>,
  service: SpeechUser,
  spoken: SpokenText,
): Promise<Reply> {
  const { style, expressive, ...texts } = spoken
  const voice = service.settings.speech?.voice ?? DEFAULT_VOICE
  const model = expressive ? EXPRESSIVE_MODEL : QUICK_MODEL
  return callSpeechService(call, service, {
    path: `/v1/text-to-speech/${encodeURIComponent(voice)}`,
    body: { ...texts, model_id: model, voice_settings: style === 'energetic' ? ENERGETIC : CHILL },
    read: async (response) => ({
      headers: {
        'content-type': response.headers.get('content-type') ?? 'audio/mpeg',
        'x-jarn-tts-model': model,
        'x-jarn-tts-voice': voice,
        'x-jarn-tts-style': style,
      },
      body: new Uint8Array(await response.arrayBuffer()),
    }),
  })
}
