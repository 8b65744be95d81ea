/*
 * Speaks the text of a clip request for a signed-in caller: `synthesise` makes the sound and
 * `toWav` wraps it, while a header echoes the requested style.
 */
import { readJson, signedIn } from '../../../../service/http/endpoint.ts'
import { ClipRequest } from '../../../../src/shared/backend/protocol/speech.ts'
import { toWav } from '../../../speech/pcm.ts'
import { synthesise } from '../../../speech/voice.ts'

export const POST = signedIn(async (call) => {
  const clip = readJson(call, ClipRequest)
  // A request with `warm` ends here, before any synthesis.
  if ('warm' in clip) return { status: 204 }
  return {
    headers: {
      'content-type': 'audio/wav',
      'x-jarn-tts-model': 'practice',
      'x-jarn-tts-voice': 'rms',
      'x-jarn-tts-style': clip.voiceStyle,
    },
    body: toWav(await synthesise(clip.text)),
  }
})
