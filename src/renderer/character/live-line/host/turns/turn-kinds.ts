import { isClockAsk, isTaskLike, wantsExplanation } from '../../../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../../../shared/asks/imperative.ts'
import { stripLeadFiller } from '../../../../../shared/asks/lead-ins.ts'
import { matchIn, SMALL_TALK_PHRASES } from '../../../../../shared/replies/small-talk.ts'
import { isDirectRealtimeChatAsk } from '../../../../../shared/speech/delivery/direct-chat.ts'
import { phrase } from '../../../../../shared/util/phrase-pattern.ts'
import { isWebSearchFollowUp, wantsWebSearch } from '../../../ask-kinds/web-search.ts'
import { mediaTransportIntent } from '../../../local-asks/media.ts'
import { parseTimerAsk } from '../../../local-asks/timers/ask.ts'
import { isBackchannel } from '../../../spoken-turns/bind-bare-reply.ts'
import { isDoInsist, isRemark, RECALL_RE } from '../../../spoken-turns/turn-kinds.ts'
import { isShowMeFollowUp } from '../../asks/turn-shapes.ts'

const SCREEN_RE = phrase`
  \b(?:this(?! (?:morning|afternoon|evening|week|month|year))|these|here|screen|window|tab|page|
  (?:looking|pointing) at|circled|underlined|that (?:one|thing|button|error|icon)|(?:is|was|are|what's) (?:that|those))\b`
const HANDS_FREE_RE = phrase`
  ^(?:(?:(?:let's|can we|I want to) )?(?:(?:talk|chat|speak|go|switch to) )?hands[ -]?free(?: mode)?|
  keep listening(?: to me)?)(?:,? please)?[.!?]*$`
const QUESTION_RE = /^(?:what|why|who|which|where|how|is|are|does|do)\b/i
const OWN_THINGS_RE = /\b(?:my|mine|our)\b/i

const MONEY = phrase`(?:dollars?|euros?|pounds?|yen|francs?|pesos?|rupees?|bitcoins?)`
/** The voice model knows neither the date nor today's weather and exchange rates. */
const CHANGING_FACT_RE = phrase`
  \b(?:what (?:day|date|month|year) is (?:it|today)|what(?:'s| is) (?:the|today's) date|how (?:long|many \w+)(?: is it)? (?:until|till)|
  (?:is it|will it)(?: going to| gonna)? (?:rain|snow)(?:ing)?|${MONEY} (?:in|to|worth)|in ${MONEY}|how much is an? ${MONEY})\b`

const COMMAND_RE = phrase`^(?:(?:(?:a (?:bit|little)|much) )?(?:louder|quieter)(?:,? please)?[.!]*$|wake me\b)`

/** It accepts what the voice has just proposed. */
const ACCEPTS_RE = phrase`^(?:do|go for) (?:it|that)$`

/** Whether the words only agree or ask to go on, as "let's do it", "continue" and "show me" do. */
export function goesOn(words: string): boolean {
  const command = imperativeOf(words)
  const agrees = isBackchannel(words) || isBackchannel(command) || ACCEPTS_RE.test(command)
  return agrees || isDoInsist(words) || isShowMeFollowUp(words)
}

/** The page or the fast lane carries these out at once. */
const isPageCommand = (words: string) =>
  mediaTransportIntent(words) !== null || parseTimerAsk(words) !== null || COMMAND_RE.test(words.trim())

/** Whether the words refer to what is on the screen. */
export const pointsAtScreen = (words: string): boolean => SCREEN_RE.test(words)

/** Whether the words ask Jarn to listen without the talk keys from now on. */
export const wantsHandsFree = (words: string): boolean => HANDS_FREE_RE.test(stripLeadFiller(words))

/** Whether the words ask about something that the user may have circled, and not for an action on it. */
export const chordWantsAnswer = (words: string): boolean =>
  pointsAtScreen(words) && (QUESTION_RE.test(stripLeadFiller(words)) || wantsExplanation(words))

const needsTools = (words: string) =>
  isPageCommand(words) ||
  isTaskLike(words) ||
  wantsWebSearch(words) ||
  isClockAsk(words) ||
  CHANGING_FACT_RE.test(words) ||
  pointsAtScreen(words) ||
  OWN_THINGS_RE.test(words)

/**
 * The voice keeps only conversation. `inChat` says that it answered the turn before, so that only the voice knows
 * what a follow-up refers to. `searched` is the last ask that needed a web search, while it is recent.
 */
export function liveTurnGoesToLoop(words: string, inChat: boolean, searched = ''): boolean {
  if (wantsHandsFree(words)) return true
  const isChat = isDirectRealtimeChatAsk(words) || matchIn(words, SMALL_TALK_PHRASES)
  if (isChat || isRemark(words) || RECALL_RE.test(words)) return false
  if (!inChat) return true
  const asksMore = searched !== '' && isWebSearchFollowUp(words, searched)
  return !goesOn(words) && (asksMore || needsTools(words))
}
