/*
 * Answers a signed-in user's ask, or does a related job such as a lookup or a search, by the mode
 * of the request.
 */
import { answerAsk } from '../../asks/answer.ts'
import { writePrompt } from '../../asks/write-prompt.ts'
import { MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { byMode, type ModeHandler } from '../../http/modes.ts'
import { Refusal } from '../../http/refusal.ts'
import { lookUp } from '../../search/look-up.ts'
import { searchDocs } from '../../search/search-docs.ts'

/**
 * The error is thrown when the mode is called, not when the table is built. Listed modes without a
 * source thus answer 501.
 */
const withoutSource =
  (what: string): ModeHandler =>
  () => {
    throw new Refusal(501, 'no_source', `This service has no source for ${what}.`)
  }

export const ANSWER_MODES = {
  '': answerAsk,
  lookup: lookUp,
  prompt: writePrompt,
  search: searchDocs,
  geo: withoutSource("the user's location"),
  audio_listen: withoutSource('describing sound'),
  spotify_resolve: withoutSource('searching music'),
}

export const POST = signedIn(byMode(ANSWER_MODES), 20 * MEGABYTE)
