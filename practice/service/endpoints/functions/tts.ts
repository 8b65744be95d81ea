/*
 * Answers a text with the WAV body that `hum` makes of it.
 */
import { readJson, withKey } from '../../../../service/http/endpoint.ts'
import { TtsRequest } from '../../../../src/shared/backend/protocol/speech.ts'
import { hum } from '../../speech.ts'

export const POST = withKey((call) => ({
  headers: { 'content-type': 'audio/wav' },
  body: hum(readJson(call, TtsRequest).text),
}))
