/*
 * Reads a clip aloud for a signed-in user. A request with the key "warm" gets an empty 204, and no
 * speech is made.
 */
import { ClipRequest } from '../../../src/shared/backend/protocol/speech.ts'
import { readJson, signedIn } from '../../http/endpoint.ts'
import { readAloud } from '../../speech/read-aloud.ts'

export const POST = signedIn((call, service) => {
  const clip = readJson(call, ClipRequest)
  if ('warm' in clip) return { status: 204 }
  const { text, voiceStyle } = clip
  return readAloud(call, service, { text, style: voiceStyle, expressive: false })
})
