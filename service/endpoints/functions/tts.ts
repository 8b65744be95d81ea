import { TtsRequest } from '../../../src/shared/backend/protocol/speech.ts'
import { readJson, withKey } from '../../http/endpoint.ts'
import { callSpeechService } from '../../speech/relay.ts'

/** One of the speech service's stock voices. */
const DEFAULT_VOICE = 'JBFqnCBsd6RMkjVDRZzb'
const QUICK_MODEL = 'eleven_flash_v2_5'
const EXPRESSIVE_MODEL = 'eleven_multilingual_v2'
const CHILL = { stability: 0.6, speed: 1 }
const ENERGETIC = { stability: 0.35, speed: 1.1 }

export const POST = withKey((call, service) => {
  const { style, expressive, ...texts } = readJson(call, TtsRequest)
  return callSpeechService(call, service, {
    path: `/v1/text-to-speech/${encodeURIComponent(service.settings.speech?.voice ?? DEFAULT_VOICE)}`,
    body: {
      ...texts,
      model_id: expressive ? EXPRESSIVE_MODEL : QUICK_MODEL,
      voice_settings: style === 'energetic' ? ENERGETIC : CHILL,
    },
    read: async (response) => ({
      headers: { 'content-type': response.headers.get('content-type') ?? 'audio/mpeg' },
      body: new Uint8Array(await response.arrayBuffer()),
    }),
  })
})
