/*
 * Checks that an upload names an audio type and is not empty, then replies with a transcript built
 * from its byte count alone.
 */
import { json, MEGABYTE, withKey } from '../../../../service/http/endpoint.ts'
import { Refusal } from '../../../../service/http/refusal.ts'
import type { TranscriptReply } from '../../../../src/shared/backend/protocol/speech.ts'

/** Takes a recording. Nothing here understands speech, so the words only say what came. */
export const POST = withKey(({ headers, body }) => {
  // A missing header becomes the text "undefined" and fails the pattern too. Parameters may follow
  // a semicolon, as in `audio/webm;codecs=opus`.
  if (!/^audio\/[\w.+-]+(;.*)?$/.test(String(headers['x-jarn-audio-mime'])))
    throw new Refusal(400, 'no_audio_type', 'The header "x-jarn-audio-mime" must name the type of the sound.')
  if (body.length === 0) throw new Refusal(400, 'no_audio', 'There is no sound in the body.')
  return json({
    text: `A practice recording of ${body.length} bytes`,
    language: 'en',
  } satisfies TranscriptReply)
}, 25 * MEGABYTE)
