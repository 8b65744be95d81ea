/*
 * Decides whether an ask can get a short answer that is written without any context.
 * `fastCardEligible` refuses first by the wording of the ask, then by a match with names in the
 * situation, and with an empty thread it accepts whatever is left. After earlier asks it also
 * refuses words that point back, and a short ask then passes only in a form that stands alone.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { wordCount } from '../../../../shared/speech/word-count.ts'
import { GENERIC_APP_TOKENS } from './screen-act.ts'

const SUBJECT_MIN = 4
const WORD_MIN = 5
const SHORT_ASK_WORDS = 8
const ENTITY_ASK = /^(?:what(?:['’]s| is| are)|who(?:['’]s| is)|tell me about)\s+(.+?)[?.!]*$/i
const CONCEPTUAL_EXPLAIN =
  /\b(?:explain|why|how (?:does|do|can|to)|difference between|compare|walk me through|pros and cons)\b/i
/** Case matters: the subject starts with a capital. */
const PROPER_ENTITY_QUERY = /^(?:[Ww]hat|[Ww]ho)(?:['’]s| is| are) \p{Lu}/u
const ORG_QUERY = /\b(?:company|startup|ceo|founder|founded|acquired|valuation)\b/i
const ANAPHORA = /\b(?:it|its|that|this|these|those|they|them|their|he|she|him|his|her|there|the same)\b/i
const FOLLOWUP = /^(?:and|but|also|so|what about|how about|what else)\b|\b(?:instead|again|too|as well)\b/i
const SHORT_LEAD = /^(?:which|how come|how so|how long|how much|how many|when|where)\W*(?:\w+\W*)?$/i
const STANDALONE_LEAD =
  /^(?:what(?:['’]s| is| are| does)|who(?:['’]s| is| was| wrote)|how (?:many|much)|when (?:is|was|did)|where is|define|convert|spell)\b/i
const ARITHMETIC = /^[\d\s+\-*/().=?%]+$/

/** Whether the ask is about something that the user has on screen or has saved. */
function askMatchesSituationEntity(
  ask: string,
  { front, apps, windows, tabs, places = [], sessions }: Situation,
): boolean {
  const subject =
    ENTITY_ASK.exec(ask.trim())?.[1]
      ?.toLowerCase()
      .replace(/^(?:the|an?) /, '') ?? ''
  // The test below looks for substrings, so a short subject such as "ada" would be found in
  // "Canada". An ask that does not fit `ENTITY_ASK` leaves an empty subject and ends here too.
  if (subject.length < SUBJECT_MIN || GENERIC_APP_TOKENS.has(subject)) return false
  const isTelling = (word: string) => word.length >= WORD_MIN && !GENERIC_APP_TOKENS.has(word)
  // Matches in both directions: the subject "lantern" is found in the title "Lantern notes", and
  // the subject "lantern release plan" contains that title's word "lantern".
  return [
    front.app,
    front.title,
    ...apps,
    ...[...windows, ...tabs].map(({ title }) => title),
    ...places.map(({ name }) => name),
    ...sessions.map(({ project }) => project),
  ]
    .map((text = '') => text.trim().toLowerCase())
    .filter((text) => !GENERIC_APP_TOKENS.has(text))
    .some(
      (text) =>
        text.includes(subject) ||
        text.split(/[^a-z\d]+/).some((word) => isTelling(word) && subject.includes(word)),
    )
}

/** Whether a short answer that has seen neither the screen nor the thread can be right. */
export function fastCardEligible(given: string, situation: Situation): boolean {
  const ask = given.trim()
  if (!ask || [CONCEPTUAL_EXPLAIN, PROPER_ENTITY_QUERY, ORG_QUERY].some((pattern) => pattern.test(ask)))
    return false
  if (askMatchesSituationEntity(ask, situation)) return false
  if (situation.thread.length === 0) return true
  if (ANAPHORA.test(ask) || FOLLOWUP.test(ask)) return false
  // "how many eggs?" opens like a standalone ask, but `SHORT_LEAD` refuses it, because so few
  // words may lean on the thread.
  return (
    wordCount(ask) >= SHORT_ASK_WORDS ||
    (!SHORT_LEAD.test(ask) && (ARITHMETIC.test(ask) || STANDALONE_LEAD.test(ask)))
  )
}
