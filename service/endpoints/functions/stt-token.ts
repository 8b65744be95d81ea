import { z } from 'zod'
import type { SpeechTokenReply } from '../../../src/shared/backend/protocol/speech.ts'
import { json, signedIn } from '../../http/endpoint.ts'
import { callSpeechService, jsonOf } from '../../speech/relay.ts'

/** Returns a token with which a page can open the caption socket once. */
export const POST = signedIn(async (call, service) => {
  const reply: SpeechTokenReply = await callSpeechService(call, service, {
    path: '/v1/single-use-token/realtime_scribe',
    read: jsonOf(z.object({ token: z.string().min(1) })),
  })
  return json(reply)
})
