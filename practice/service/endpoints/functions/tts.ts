import { TtsRequest } from '../../../../src/shared/backend/protocol.ts'
import { readJson, withKey } from '../../endpoint.ts'
import { hum } from '../../speech.ts'

export const POST = withKey((call) => ({
  headers: { 'content-type': 'audio/wav' },
  body: hum(readJson(call, TtsRequest).text),
}))
