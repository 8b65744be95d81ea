import { type RealtimeReply, RealtimeRequest } from '../../../src/shared/backend/protocol/speech.ts'
import { boundKeyterms } from '../../../src/shared/voice/vocabulary-term.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { mintClientSecret } from '../../voice/mint.ts'

/** Returns a short-lived secret with which the character page opens one live line. */
export const POST = signedIn(async (call, { settings: { voice, settingsPlace, log } }) => {
  const { prewarm, vocabulary, ...line } = readJson(call, RealtimeRequest)
  if (!voice && prewarm) return json({ skipped: 'no_voice' } satisfies RealtimeReply)
  if (!voice)
    // Not a lasting refusal, which the user is told of: without a key they have chosen to have no voice.
    throw new Refusal(503, 'no_voice', `No voice service is set: put JARN_VOICE_KEY into ${settingsPlace}.`)
  const terms = Array.isArray(vocabulary) ? boundKeyterms(vocabulary) : []
  const reply: RealtimeReply = await mintClientSecret(
    voice,
    { ...line, vocabulary: terms },
    call.signal,
    log,
    settingsPlace,
  )
  return json(reply)
})
