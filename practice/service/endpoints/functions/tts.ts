import { readJson, withKey } from '../../endpoint.ts'
import { SpeechRequest } from '../../protocol.ts'
import { hum } from '../../speech.ts'

export const POST = withKey((call) => ({
  headers: { 'content-type': 'audio/wav' },
  body: hum(readJson(call, SpeechRequest).text),
}))
