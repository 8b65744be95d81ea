import { stripLeadFiller, stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { hasVerbHead } from '../../../../shared/asks/verbs.ts'
import type { PlanDestination, PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { OrderedEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { ownWords } from '../../../safety/orders/own-words.ts'
import { tokens } from '../../names/similarity.ts'
import { destinationWords } from './destination-words.ts'
import { hasFutureScheduleCue } from './future-schedule.ts'

const PRESS = phrase`(?:(?:yes|yeah|yep|sure)(?: please)? )?(?:just |let's )?(?:(?:hit|press|click|tap) (?:on )?(?:the )?)?`
/** No word that begins a condition or tells a time, such as "if" and "Friday". */
const NAME = phrase`(?: (?!(?:
  with|for|by|at|on|in|to|from|of|over|during|around|if|when|once|after|before|until|unless|as|or|but|only|not|is|was|does|did|
  can|will|me|us|later|soon|first|next|today|tonight|tomorrow|maybe|\w+(?:ly|day|n't))\b)\S+){1,4}`
const OBJECT = phrase`(?:it|this|that|them|(?:the|this|that|these|those|my|our|your)${NAME})`
/** "To the album" and "on the blog", but not "on my signal". */
const PLACE = phrase`(?:to|on(?= (?:the|this) ))${NAME}`
const AFTER_OWN_STEPS = phrase`(?:when|once|after|as soon as)
  \s(?:that(?:'s done)?|it(?:'s| is) filled(?: in| out)?|
  you(?:'re| are|'ve| have) (?:done|finished|ready|filled (?:it|everything) (?:in|out)))`
/** These only say that the order comes at once, or after Jarn's own steps. */
const AT_ONCE = phrase`(?:now|please|for me|as is|right (?:away|now)|straight away|at once|immediately|
  as soon as (?:you can|possible)|without asking(?: me)?|${AFTER_OWN_STEPS})`
const orderOf = (verbs: RegExp) =>
  phrase`^${PRESS}${verbs}(?: button)?(?: ${OBJECT})?(?: ${PLACE})?(?: ${AT_ONCE})*$`

/**
 * Anything else that stands beside the verb, such as a condition or a time, keeps the card. "Tell Mara …", "press Send"
 * and "post …" are no such orders: a message is always shown with its recipient first.
 */
const ORDERS: Record<OrderedEffect, RegExp> = {
  send: orderOf(/submit/),
  publish: orderOf(/publish|push|deploy|submit|upload|release/),
}

/**
 * In "tell Mara to fill it in and submit it", the order is part of the message. "Show me, then submit it" is none yet. In
 * "fill in my name and email", the word is a field's.
 */
const MESSAGE = phrase`^(?:
  tell|(?:text|message|e-?mail|mail)(?! *(?:$|:|address\b|\S+@\S+$))|dm|ping|reply|ask|remind|invite|
  forward|send|show me|write (?:to|back)|translate|let(?= .+ know\b)
)\b`
/** "How do I fill it in and submit it" wants to know it. */
const WANTS_TO_KNOW = phrase`^(?:how|why|explain|describe|(?:see|test|check) (?:if|whether))\b`
/** What the order waits for, as in "If it's free, submit it". "If it asks for a phone number" is about the form. */
const CONDITION = phrase`^(?!${AFTER_OWN_STEPS}$)
  (?:if(?! it asks\b)|unless|when|whenever|once|after|before|until|as soon as|wait|this (?:morning|afternoon|evening|weekend))\b`
const isWaitedFor = (clause: string) =>
  CONDITION.test(clause) || (hasFutureScheduleCue(clause) && !hasVerbHead(clause))
const ASKS_JARN = phrase`\b(?:can|could|would|will) you\b`
/** After the order, this only asks for an answer. */
const REPORT = phrase`^(?:(?:tell|show) me|let me know)\b(?!.* (?:first|before(?:hand)?)\b)`
/** The user has a part in it, as in "I'll check it, and then submit it", or wants to be asked. */
const TAKES_PART = phrase`\b(?:I|we|me|us|ask (?:first|before)|says|said)\b`
/** "Don't fill it in and submit it" forbids both. */
const FORBIDDEN = phrase`\b(?:don't|do not|never|not to|(?:must|should)(?:n't| not))\b[^,.;!?\n]*\b(?:submit|publish|push|deploy|upload|release)`
const NO_QUESTION = phrase`^(?:(?:no need to|don't|do not) ask(?: me)?(?: again| first)?|(?:thanks|thank you)\b(?!.* but ).*)$`
const TAKES_BACK = phrase`^(?:stop|cancel|undo|forget)\b`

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
  const own = ownWords(said).replace(/“[^”]*”|"[^"]*"/g, '')
  const clauses = own
    .split(CLAUSE_BREAK)
    .map((clause) => stripRequestWords(stripLeadFiller(clause.trim())))
    .filter((clause) => !NO_QUESTION.test(clause))
  const order = clauses.findIndex((clause) => ORDERS[ordered].test(clause))
  if (order < 0 || FORBIDDEN.test(own) || (own.includes('?') && !ASKS_JARN.test(own))) return false
  const later = clauses.slice(order + 1).filter((clause) => clause && !REPORT.test(clause))
  const earlier = clauses.slice(0, order)
  const others = [...earlier, ...later]
  return (
    !earlier.some(isWaitedFor) &&
    !others.some((clause) => [MESSAGE, WANTS_TO_KNOW, TAKES_PART].some((pattern) => pattern.test(clause))) &&
    later.every((clause) => hasVerbHead(clause) && !TAKES_BACK.test(clause)) &&
    !hasFutureScheduleCue(later.join(' '))
  )
}

export function withoutOrder(interpretation: PlanInterpretation): PlanInterpretation {
  const { ordered, ...constraints } = interpretation.constraints
  return { ...interpretation, constraints }
}
