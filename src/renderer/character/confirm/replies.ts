import type { ConfirmCard } from '../../../shared/loop/events.ts'
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'
import { choiceIndexOf, choiceLabelOf } from '../../../shared/replies/choices.ts'
import { DOUBTS_RE } from '../../../shared/replies/confirm-reply.ts'
import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../shared/util/words.ts'
import { saysFinished } from '../spoken-turns/closers.ts'
import { LOOP_CONFIRM_CHOICES, SHOW_MORE_CHOICE } from './prompt.ts'

const LOOP_OFFER_MS = 5 * 60_000
const CONFIRM_REPLY_WORDS_MAX = 10
const KEEP_GOING_WORDS_MAX = 6

const YES_WORDS = wordSet(
  'yes yeah yep yup sure ok okay alright confirm confirmed approve approved proceed go ahead for do it please absolutely definitely of course',
)
/** No action verbs: each of them approves only the card of its own effect, through `APPROVALS`. */
const YES_FILLER = wordSet(
  "and that that's thats this is fine good great right sounds looks thanks thank you jarn now just",
)
const NO_WORDS = wordSet(
  "no nope don't dont do not cancel stop leave it that this them alone never mind nevermind thanks thank you please now jarn",
)
const KEEP_GOING_YES = wordSet('yes yeah yep yup sure ok okay continue going ahead on')
const DO_NOT_STOP_RE = phrase`\b(?:don't|do not) (?:stop|cancel)\b`
const KEEP_GOING_WORDS = new Set([...KEEP_GOING_YES, ...wordSet('keep go carry please do it')])

const YES_LEAD = /^(?:yes|yeah|yep|yup|sure|ok|okay|alright|go ahead|do it|please do)\b/i
/** "Yeah, right" doubts. */
const NEGATION = /\b(?:no|not|never|but|except|wait)\b|n['’]t\b|^(?:yeah|sure),? right\W*$/i
const NO_LEAD = /^\s*(?:no|nope|don['’]?t|do not|cancel|stop|leave it|never ?mind)\b/i
/** By the card's effect, a yes that repeats its question: "yes, send it". */
const APPROVALS = new Map(
  Object.entries({
    send: ['send'],
    delete: ['delete', 'remove', 'trash'],
    publish: ['publish', 'post'],
    money: ['pay', 'pay for', 'buy'],
  }).map(([effect, verbs]) => [
    effect,
    {
      verbs,
      reply: phrase`
        ^(?:(?:yes|yeah|yep|yup|sure|ok|okay|alright|go ahead|and|please|just|great|perfect|fine|good|
        (?:(?:it|that) )?looks (?:good|great|fine)|that's (?:right|good|great|fine|perfect))[,.!]* ){0,4}${verbs}
        (?: (?:it|this|that|them|these|those))(?:,? (?:now|then|please|thanks|thank you|jarn)){0,2}[.!]*$`,
    },
  ]),
)
const REFUSED_ACTIONS =
  'do send delete remove erase trash post publish submit share pay buy order book change save move replace run'.split(
    ' ',
  )
/** "Just leave it there as a draft" asks for nothing more than the refusal does. */
const KEEP_DRAFT = phrase`
  (?:just |please )*(?:leave|keep|save) (?:it|that|this)(?: (?:there|here|open|unsent))?
  (?: (?:as|in) (?:a |my |the )?drafts?)?(?: for now)?`
/** Refusals that name the action or open politely. "Not now" is also what the island's second choice says. */
const REFUSAL_RE = phrase`
  ^(?:(?:ok|okay|oh|no|nope|actually|please)[,.!]* ){0,3}
  (?:no|nope|nah|cancel|stop|forget|scrap|skip|not (?:now|yet)|(?:absolutely|definitely|of course|(?:I'd )?rather|better) not|
  (?:don't|do not)(?: ${REFUSED_ACTIONS})?|(?=.*\b(?:there|drafts?|unsent)\b)${KEEP_DRAFT})
  (?: (?:it|that|this|them))?(?:[,.;!]* (?:and |but )?${KEEP_DRAFT})?
  (?:,? (?:now|yet|please|thanks|thank you|jarn)){0,2}[.!]*$`
const MOMENT = phrase`(?:a|one) (?:sec(?:ond)?|moment|minute)`
const PAUSE = phrase`
  wait|hold on|hang on|h+m+|(?:(?:give me|gimme|I need|for) )?(?:just )?${MOMENT}|
  let me (?:(?:think|check|see|find|look|read)(?: (?:(?:about|at|for) )?(?:it|this|that))?|have a look)(?: first)?`
const WAIT_RE = phrase`
  ^(?:(?:ok|okay|oh|no|um+|uh+|er|hey|whoa|just|please|actually|(?:can|could|would|will) you|
  you (?:need|have) to)[,.!]* )*
  ${PAUSE}(?:[,.!…]* (?:${PAUSE}|please|jarn))*[.!…]*$`
const SHOW_MORE_RE =
  /^(?:(?:show|list|see|read)(?: me)?(?: the)? (?:rest|more|all|all of them|them all|others|other ones)|which ones|what are they)$/

const CLARIFY_MODES: readonly string[] = ['answer', 'explain', 'clarify']

const wordsOf = (reply: string) =>
  reply
    .toLowerCase()
    .replaceAll('’', "'")
    .match(/[\p{L}\p{N}']+/gu) ?? []

const normalize = (text: string) =>
  replyInEnglish(text)
    .trim()
    .toLowerCase()
    .replace(/[.!?]+$/, '')
    .replace(/\s+/g, ' ')
    .trim()

export const isPlainNo = (reply: string): boolean =>
  REFUSAL_RE.test(normalize(reply)) ||
  (NO_LEAD.test(reply) && wordsOf(reply).every((word) => NO_WORDS.has(word)))

export function isShowMoreReply(reply: string): boolean {
  const text = normalize(reply)
  return text === SHOW_MORE_CHOICE.toLowerCase() || choiceIndexOf(text, 3) === 2 || SHOW_MORE_RE.test(text)
}

/**
 * Whether a longer reply begins with a refusal, as "don't send it, tell Mara instead". Its card must not come back,
 * whatever the rest asks for.
 */
export function refusesFirst(reply: string): boolean {
  const [first = '', ...rest] = reply.split(/[,.;!…—]/)
  return rest.length > 0 && !reply.trim().endsWith('?') && isPlainNo(first)
}

/** Whether the user only wants more time for the reply. */
export const isWaitReply = (reply: string): boolean => WAIT_RE.test(normalize(reply))

/**
 * The effect that the card asks about; empty when its question names another. A step that sends may ask about a
 * deletion, which "send it" must not approve.
 */
export function effectAsked({ effect, question }: Pick<ConfirmCard, 'effect' | 'question'>): string {
  const words = question?.replace(/".*"/s, '').toLowerCase()
  return !words || APPROVALS.get(effect)?.verbs.some((verb) => words.includes(verb)) ? effect : ''
}

/** Returns null when the reply is neither a plain yes nor a plain no. `effect` is that of the card on show. */
export function confirmReply(reply: string, isYes: (reply: string) => boolean, effect = ''): boolean | null {
  const text = replyInEnglish(reply).trim()
  const [yesLabel, noLabel] = LOOP_CONFIRM_CHOICES
  if (text === yesLabel || text === noLabel) return text === yesLabel
  const index = choiceIndexOf(text, 2)
  if (index >= 0) return index === 0
  if (APPROVALS.get(effect)?.reply.test(text)) return true
  const words = wordsOf(text)
  if (words.length === 0 || words.length > CONFIRM_REPLY_WORDS_MAX) return null
  if (DOUBTS_RE.test(text)) return isPlainNo(text) ? false : null
  if (isYes(text) && words.every((word) => YES_WORDS.has(word))) return true
  const onlyAgrees = words.every((word) => YES_WORDS.has(word) || YES_FILLER.has(word))
  if (YES_LEAD.test(text) && !NEGATION.test(text) && onlyAgrees) return true
  return isPlainNo(text) ? false : null
}

/** Reads the reply to the question that an ask puts when it runs out of time. */
export function keepGoingReply(reply: string): boolean | null {
  const words = wordsOf(reply)
  if (words.length === 0 || words.length > KEEP_GOING_WORDS_MAX) return null
  if (isPlainNo(reply) || saysFinished(reply)) return DO_NOT_STOP_RE.test(reply)
  const agrees =
    words.every((word) => KEEP_GOING_WORDS.has(word)) && words.some((word) => KEEP_GOING_YES.has(word))
  return agrees || null
}

/** Whether an ask that was made while a card was open only asked about that card. */
export function isClarifyingConfirmFollowUp(
  outcome: LoopOutcome | undefined,
  toolsSeen: readonly string[] = [],
): boolean {
  if (outcome?.status !== 'done') return false
  if (outcome.clarifying !== undefined) return outcome.clarifying
  const { mode } = outcome
  if (mode && !CLARIFY_MODES.includes(mode)) return false
  const tools = [...outcome.steps.map(({ tool }) => tool), ...toolsSeen]
  if (tools.length > 0) return !tools.some(isActingTool)
  return outcome.done_basis === 'answer' || Boolean(mode)
}

/** The choices that a finished loop ask left open. */
export interface ChoiceOffer {
  askId: string
  choices: readonly string[]
  at: number
}

/** Returns the offer's ask id when the reply picks one of its choices, else an empty string. */
export function loopOfferFollowed(reply: string, offer: ChoiceOffer | null, now: number): string {
  if (!offer || now - offer.at > LOOP_OFFER_MS) return ''
  const text = normalize(choiceLabelOf(reply))
  if (!text) return ''
  const picks =
    offer.choices.some((choice) => normalize(choiceLabelOf(choice)) === text) ||
    choiceIndexOf(text, offer.choices.length) >= 0
  return picks ? offer.askId : ''
}
