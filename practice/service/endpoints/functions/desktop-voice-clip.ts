import { readJson, signedIn } from '../../../../service/http/endpoint.ts'
import { ClipRequest } from '../../../../src/shared/backend/protocol/speech.ts'
import { hum } from '../../speech.ts'

export const POST = signedIn((call) => {
  const clip = readJson(call, ClipRequest)
  if ('warm' in clip) return { status: 204 }
  return {
    headers: {
      'content-type': 'audio/wav',
      'x-jarn-tts-model': 'practice',
      'x-jarn-tts-voice': 'hum',
      'x-jarn-tts-style': clip.voiceStyle,
    },
    body: hum(clip.text),
  }
})
