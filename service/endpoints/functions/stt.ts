/*
 * Turns a recording into text through the speech service. The body is the bare sound, and its
 * type, languages and special terms come in headers. These are put into a form for the service,
 * whose answer is reduced to text, language and probability.
 */
import { z } from 'zod'
import type { TranscriptReply } from '../../../src/shared/backend/protocol/speech.ts'
import { parseJson } from '../../../src/shared/util/json.ts'
import { type Call, json, MEGABYTE, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'
import { callSpeechService, jsonOf } from '../../speech/relay.ts'

const MODEL = 'scribe_v2'

/**
 * A list that does not fit counts as empty: with 101 terms, none is used, and the recording is
 * still transcribed.
 */
const Keyterms = z.array(z.string()).max(100).catch([])
const Transcript = z.object({
  text: z.string(),
  language_code: z.string().nullish(),
  language_probability: z.number().nullish(),
})

/** A user whose system has another language may speak either, so the recogniser then decides. */
function fixedLanguage({ headers }: Call): string | undefined {
  const language = headers['x-jarn-stt-lang']?.toString()
  // Language "de" with locale "de-AT" fixes "de", while "en" with "de-AT" fixes nothing. Without a
  // locale the language itself is used.
  const systemLanguage = headers['x-jarn-stt-locale']?.toString().split(/[-_]/)[0] ?? language
  return systemLanguage === language ? language : undefined
}

export const POST = withKey(async (call, service) => {
  // A missing header becomes the text "undefined", which the pattern refuses.
  const type = String(call.headers['x-jarn-audio-mime'])
  if (!/^audio\/[\w.+-]+(;.*)?$/.test(type))
    throw new Refusal(400, 'no_audio_type', 'The header "x-jarn-audio-mime" must name the type of the sound.')
  if (call.body.length === 0) throw new Refusal(400, 'no_audio', 'There is no sound in the body.')

  const body = new FormData()
  body.set('model_id', MODEL)
  body.set('tag_audio_events', 'false')
  body.set('file', new Blob([new Uint8Array(call.body)], { type }), 'recording')
  const language = fixedLanguage(call)
  if (language) body.set('language_code', language)
  // Each term is a field of its own with the same name, hence append and not set.
  for (const term of Keyterms.parse(parseJson(String(call.headers['x-jarn-stt-vocab']))))
    body.append('keyterms', term)

  const heard = await callSpeechService(call, service, {
    path: '/v1/speech-to-text',
    body,
    read: jsonOf(Transcript),
  })
  return json({
    text: heard.text,
    language: heard.language_code ?? undefined,
    languageProbability: heard.language_probability ?? undefined,
  } satisfies TranscriptReply)
}, 25 * MEGABYTE)
