import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import type { PlanDestination, PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { OrderedEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { hasFutureScheduleCue } from '../../fast-lane/asks/future-schedule.ts'
import { tokens } from '../../fast-lane/names/similarity.ts'
import { destinationWords } from './destination-words.ts'

const PRESS = phrase`(?:just |let's )?(?:(?:hit|press|click|tap) (?:on )?(?:the )?)?`

/** "Tell Mara …", "press Send" and "post …" are no such orders: a message is always shown with its recipient first. */
const ORDERS: Record<OrderedEffect, RegExp> = {
  send: phrase`^${PRESS}submit\b`,
  publish: phrase`^${PRESS}(?:publish|push|deploy|submit|upload|release)\b`,
}

/**
 * In "tell Mara to fill it in and submit it", the order is part of the message. "Show me, then submit it" is none yet. In
 * "fill in my name and email", the word is a field's.
 */
const MESSAGE = phrase`^(?:
  tell|(?:text|message|e-?mail|mail)(?! *(?:$|address\b|\S+@\S+$))|dm|ping|reply|ask|remind|invite|
  forward|send|show me|write (?:to|back)|let(?= .+ know\b)
)\b`
/** "How do I fill it in and submit it" wants to know it. */
const WANTS_TO_KNOW = phrase`^(?:how|why|explain|describe)\b`
const ASKS_JARN = phrase`\b(?:can|could|would|will) you\b`
const QUOTED = /"[^"]*"|“[^”]*”/g
/** After the order, this only asks for an answer. */
const REPORT = phrase`^(?:(?:tell|show) me|let me know)\b`
/** "Submit it once I have read it" and "submit it but show me first" are no orders yet. */
const RESERVATION = phrase`\b(?:
  (?:after|once|unless|until|when) (?:I|we)|(?:ask|check(?:ing)? with|wait for) me|ask (?:first|before)|
  let me(?! know\b)|me first|(?:show|read) (?:it|that|them) to me|that says|
  (?:tell me|show me|let me know)\b[^.;!?\n]* (?:first|before(?:hand)?)
)\b`

/** "Don't fill it in and submit it" forbids both. */
const FORBIDDEN = phrase`\b(?:don't|do not|never|not to|(?:must|should)(?:n't| not))\b[^,.;!?\n]*\b(?:submit|publish|push|deploy|upload|release)`

/** These only say that the order comes after Jarn's own steps, or at once. */
const AT_ONCE = phrase`\b(?:
  (?:when|once|after|as soon as) (?:you(?:'re| are|'ve| have) (?:done|finished|ready)|it(?:'s| is) filled(?: in| out)?)|
  as soon as (?:you can|possible)
)(?=\s*(?:$|[,.;!?)]|and (?:tell|show|let)\b))`
/** From the order on: a condition, another time, a doubt or a change of mind, as in "submit it, no, save it". */
const HELD_BACK = phrase`
  \b(?:actually|but|except|if|unless|only|when(?:ever)?|until|once|after|provided|assuming|given (?:that|it)|pending|
  subject to|should it|in case|(?:as|so) (?:soon|long) as|or|maybe|approval|my (?:ok(?:ay)?|go|signal|command)|soon|
  some ?time|eventually|later|tomorrow|tonight|this (?:afternoon|evening|weekend)|in the (?:morning|evening)|
  at (?:the end(?! of (?:the|this) page)|half|a quarter)|around (?:noon|midnight|\d)|from \d|from now|
  wait|never ?mind|nothing|rather|instead(?! of)|(?:don't|do not|not yet|not now|first)(?= \||$))\b|
  (?:^|\| )(?:no(?! need)|nope|nah|not|stop|cancel|scratch|undo|forget|hold|hang|sorry|oops|I meant?|I was|
  (?:(?:just|I'm) )*(?:kidding|joking))\b`
/** "Submit doesn't work" and "the form is grey" report something. */
const STATEMENT = phrase`\b(?<!\bas )(?:is|was|does|did|has|can|will)(?:n't| not)?\b|\bwon't\b`

const CLAUSE_BREAK = /[,.;!?\n—–…()]| - |\b(?:and|then)\b/i

type Place = Pick<Situation, 'front' | 'tabs' | 'sessions'>

/** The user named the destination, or was looking at it. */
function isMeant({ id, display }: PlanDestination, said: string, { front, tabs, sessions }: Place): boolean {
  const inFront = [
    front.window,
    front.url,
    ...tabs.filter(({ active, app }) => active && app === front.app).map((tab) => tab.id),
    ...sessions.filter((session) => session.front).map((session) => session.id),
  ]
  const words = tokens(said)
  return inFront.includes(id) || destinationWords(display).some((word) => words.includes(word))
}

/**
 * Whether the ask itself orders the send or publishing, which then needs no card. The model reports the order, and a
 * page may have told it to, so the user's own words decide.
 */
export function isOrderedByUser(
  { constraints: { ordered }, destination }: PlanInterpretation,
  said: string,
  situation: Place,
): boolean {
  if (!ordered || !destination || recipientOf(destination) || !isMeant(destination, said, situation))
    return false
  const own = said.replace(QUOTED, '').replace(AT_ONCE, '')
  const clauses = own.split(CLAUSE_BREAK).map(stripRequestWords)
  const order = clauses.findIndex((clause) => ORDERS[ordered].test(clause))
  if (order < 0 || STATEMENT.test(clauses[order]!) || (own.includes('?') && !ASKS_JARN.test(own)))
    return false
  if (clauses.slice(0, order).some((clause) => WANTS_TO_KNOW.test(clause))) return false
  const isMessage = (clause: string, at: number) =>
    MESSAGE.test(clause) && !(at > order && REPORT.test(clause))
  const fromOrder = clauses.slice(order).filter((clause) => clause && !REPORT.test(clause))
  const isHeldBack = HELD_BACK.test(fromOrder.join(' | ')) || hasFutureScheduleCue(fromOrder.join(' '))
  return !isHeldBack && !FORBIDDEN.test(own) && !RESERVATION.test(said) && !clauses.some(isMessage)
}

export function withoutOrder(interpretation: PlanInterpretation): PlanInterpretation {
  const { ordered, ...constraints } = interpretation.constraints
  return { ...interpretation, constraints }
}
