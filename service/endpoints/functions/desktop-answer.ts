import { answerAsk } from '../../asks/answer.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode, type ModeHandler } from '../../http/modes.ts'
import { Refusal } from '../../http/refusal.ts'

const withoutSource =
  (what: string): ModeHandler =>
  () => {
    throw new Refusal(501, 'no_source', `This service has no source for ${what}.`)
  }

export const ANSWER_MODES = {
  '': answerAsk,
  geo: withoutSource("the user's location"),
  audio_listen: withoutSource('describing sound'),
  spotify_resolve: withoutSource('searching music'),
}

export const POST = signedIn(byMode(ANSWER_MODES), 20 * MEGABYTE)
