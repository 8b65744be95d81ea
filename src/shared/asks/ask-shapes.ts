import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { imperativeOf } from './imperative.ts'
import { stripLeadFiller } from './lead-ins.ts'
import { splitAtSentenceMarks } from './offer-task.ts'
import { hasVerbHead } from './verbs.ts'

const POLITE = phrase`(?:(?:can|could|would|will) you )?(?:please )?`

const EXPLANATION_RE = phrase`
  ^${POLITE}(?:explain|describe|teach me|walk me through|help me understand|why\b|
  (?:tell|show) me (?:how|why|about)|how (?:to|come|do|does|did|can|would|should)\b|
  what (?:does|do) .{1,60} (?:mean|do)\b|what happens (?:if|when)|what(?:'s| is) the difference)`

export const wantsExplanation = (ask: string): boolean => EXPLANATION_RE.test(stripLeadFiller(ask))

/** Whether an ask is something to carry out, not a question or a remark. */
export function isTaskLike(ask: string): boolean {
  const command = imperativeOf(ask)
  return (
    hasVerbHead(command) && !wantsExplanation(ask) && !/^(?:tell me|do (?:you|I|we|they))\b/i.test(command)
  )
}

const CLOSE_TAB_VETO_RE = /\btabs?\b/i
const CLOSE_QUIT_VERB_RE = phrase`^(?:(?:force[ -])?quit|exit(?! full\s?screen)|kill|shut(?: down)?)(?: |$)`
const CLOSE_WINDOW_VERB_RE = phrase`^close(?! (?:to|by|enough|call)\b)(?: |$)`

/** Drops the remarks before the first command, as in "I'm done here. Close Slack." */
function stripLeadInSentences(ask: string): string {
  const sentences = splitAtSentenceMarks(oneLine(ask)).slice(0, 4)
  return sentences.find((sentence) => hasVerbHead(imperativeOf(sentence))) ?? ask
}

/** Whether an ask is to quit an app or to close a window. Closing a tab is neither. */
export function isCloseShapedAsk(ask: string): boolean {
  if (wantsExplanation(ask) || CLOSE_TAB_VETO_RE.test(ask)) return false
  const command = imperativeOf(stripLeadInSentences(ask))
  return CLOSE_QUIT_VERB_RE.test(command) || CLOSE_WINDOW_VERB_RE.test(command)
}

const CLOCK_RE = phrase`
  ^${POLITE}(?:tell me |do you know )?
  (?:what time (?:is it|it is)|what(?:'s| is) the (?:current )?time|(?:the |current )?time|do you have the time)
  (?: (?:right )?now| in [a-z .]{2,30})?(?:,? please)?[\s?.!]*$`

export const isClockAsk = (ask: string): boolean => CLOCK_RE.test(stripLeadFiller(ask))

const PLAY_RE = phrase`^(?:play|put on|shuffle|listen to|resume (?:the |my )?(?:music|song|playlist))\b`
const NOT_MUSIC_RE = phrase`\b(?:videos?|movies?|films?|clips?|trailers?|episodes?|games?|chess|voicemails?|recordings?|slideshow|pause)\b`

export const isPlayMusicAsk = (ask: string): boolean =>
  PLAY_RE.test(imperativeOf(ask)) && !NOT_MUSIC_RE.test(ask) && !wantsExplanation(ask)

/** An ask that opens something on this machine. */
export const LOCAL_OPEN_RE = phrase`
  ^\s*(?:(?:hey|ok(?:ay)?|jarn|now|please|just|(?:can|could|would|will) you),? ){0,5}
  (?:open(?! source)|launch|reopen|(?:pull|bring|fire|start) up|(?:go|switch) to)\s+\S`
