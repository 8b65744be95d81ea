import { isTaskLike, wantsExplanation } from '../../../../shared/asks/ask-shapes.ts'
import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import { splitAtSentenceMarks } from '../../../../shared/asks/offer-task.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { glossForIntent } from '../../../shared/vocabulary/grounding/intent-gloss.ts'
import { CANCEL_RE, isBareAssent, isDoInsist, voiceTidy } from '../../spoken-turns/turn-kinds.ts'
import { isPromptWritingAsk } from './prompt-writing.ts'

const HOW_TO_RE = phrase`
  ^(?:(?:can|could|would|will) you )?(?:please )?
  (?:(?:(?:show|tell|teach) me |explain |do you know )?how (?:to|(?:do|can|would|should) (?:I|you|we))|
  where (?:do|can) I|what(?:'s| is) the (?:best |easiest |quickest )?way to) \w`

const PUSHBACK_RE = phrase`
  ^(?:(?:no|but|come on),? )?(?:yes,? you can|(?:of course|sure|I know) you can|you can(?: do (?:it|that|this))?|
  you do have (?:access|hands|control)|you (?:did|have done|'ve done) (?:it|that|this) before|(?:just )?try(?: it| again| anyway)+|
  (?:can't you|why don't you) (?:just )?do (?:it|that)(?: for me| yourself)?|I (?:want|need) you to do (?:it|that))
  (?=[,.!?]|$| (?:in|on|with|using|from)\b)`

const SHOW_ME_RE = phrase`
  ^(?:(?:yes|yeah|sure),? )?(?:(?:can|could|would|will) you )?(?:please |just ){0,2}
  (?:show me(?: how| where| that)?|walk me through (?:it|that)|(?:do|show) (?:it|that) for me)(?:,? (?:please|then|now))?[.!?]*$`

/** Commands that the voice carries out by talking. */
const TALK_RE = phrase`
  ^(?:describe|explain|teach|learn|repeat|calculate|compare|translate|summari[sz]e (?:what|our)|give me an? (?:example|idea|tip|joke|hint)|
  (?:keep|go) (?:going|on|ahead)|continue$|take care|forget it|look,|make sense)`

const DELIVERABLE_RE = phrase`
  ^(?:write|draft|compose|generate|create|make|prepare|put together|rewrite|give me|type up)\b.{0,60}?
  \b(?:e-?mail|message|dm|reply|text|description|summary|note|handoff|brief|script|code|function|test|doc|document|post|
  tweet|caption|bio|letter|draft|essay|report|outline)s?\b`

export const isHowToQuestion = (text: string): boolean => HOW_TO_RE.test(voiceTidy(glossForIntent(text)))

/** Whether a turn only objects that Jarn can do what it has just declined. */
export const isActionPushback = (text: string): boolean => PUSHBACK_RE.test(voiceTidy(text))

export const isShowMeFollowUp = (text: string): boolean => SHOW_ME_RE.test(voiceTidy(text))

/** Whether a turn has no ask of its own and stands for the one before it. */
export const standsForEarlierAsk = (text: string): boolean =>
  isDoInsist(text) || isActionPushback(text) || isShowMeFollowUp(text)

/** Whether an ask is for a text to use elsewhere, which is of no use when it is read aloud. */
export const isDeliverableAsk = (ask: string): boolean =>
  !wantsExplanation(ask) && (DELIVERABLE_RE.test(imperativeOf(ask)) || isPromptWritingAsk(ask))

const isCommand = (sentence: string): boolean =>
  isTaskLike(sentence) &&
  !isBareAssent(sentence) &&
  !CANCEL_RE.test(sentence) &&
  !TALK_RE.test(imperativeOf(sentence))

/** Whether a sentence of the turn, in English or in its English reading, asks for something to be done on the machine. */
export const isActionShapedAsk = (text: string): boolean =>
  [text, glossForIntent(text)].some((reading) => splitAtSentenceMarks(voiceTidy(reading)).some(isCommand))
