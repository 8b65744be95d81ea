import { phrase } from '../util/phrase-pattern.ts'
import { consistsOf, spoken } from './read-reply.ts'

const THING = phrase`it|that|this|them|these|those|all of (?:it|them)|(?:it|them) all|both|all`
const FILLER = phrase`jarn|um+|uh+|er|oh|hey|well|and|please|thanks|thank you|now|then`
const YES = phrase`yes|yeah|yep|yup|yea|sure|ok|okay|alright|all right|of course|absolutely|definitely|exactly|correct|go ahead|do it|please do`
const NO = phrase`no|nope|nah|don't|do not|not now|not yet|later|never ?mind|(?:stop|cancel|forget|leave)(?: (?:it|that))?`
const WAIT = phrase`wait|hold on|hang on|(?:just )?(?:a|one) (?:sec(?:ond)?|minute|moment)`
const WAIT_RE = consistsOf([WAIT], [FILLER, phrase`no|ok|okay|actually`])

/**
 * Reads a reply that is nothing but a yes, a no or a request to wait, in the usual languages. It may repeat one of the
 * question's own `verbs`, as in "yes, delete them". Returns null for everything else: then only the model can tell.
 */
export function plainReply(reply: string, verbs: readonly string[] = []): 'yes' | 'no' | 'wait' | null {
  // "OK?" asks back.
  if (/[?？؟]/.test(reply)) return null
  const text = `${spoken(reply)} `
  if (WAIT_RE.test(text)) return 'wait'
  const acts = verbs.length > 0 ? [phrase`${verbs}(?: (?:${THING}))?(?: to the trash)?`] : []
  const refusals = verbs.length > 0 ? [phrase`(?:don't|do not) ${verbs}(?: (?:${THING}))?`] : []
  const isYes = consistsOf([YES, ...acts], [FILLER]).test(text)
  const isNo = consistsOf([NO, ...refusals], [FILLER, phrase`ok|okay|actually`]).test(text)
  // "Cancel it" may mean the question or what it asks about.
  return isYes === isNo ? null : isYes ? 'yes' : 'no'
}
