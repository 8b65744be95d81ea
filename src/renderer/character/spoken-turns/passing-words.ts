import { replyInEnglish } from '../../../shared/replies/other-languages.ts'
import { plainReply } from '../../../shared/replies/plain-reply.ts'
import { isInterruptWord } from '../../../shared/replies/short-lines.ts'
import { isThanks, matchIn, SMALL_TALK_PHRASES } from '../../../shared/replies/small-talk.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import type { HeldQuestions } from '../task/questions/held-questions.ts'
import { matchCloser } from './closers.ts'
import { isRemark } from './turn-kinds.ts'

const PROGRESS_RE = phrase`
  ^(?:(?:ok|okay|so|well(?! done)|hey|jarn)[\s,.!]+)*(?:(?:so|and|well)(?=\?)|
  (?:(?:are you|is (?:it|that|this)) )?(?:still |almost |nearly )?(?:done|finished|ready|working|on it)(?: (?:on|with) (?:it|that|this))?|
  (?:are you|is (?:it|that|everything)) (?:still )?(?:stuck|there|ok|okay|all ?right)|still there|
  (?:have|did) you (?:do|done|finish|finished)(?: (?:it|that|this))?|did (?:it|that) work|
  (?:any |what's the |what is the )?(?:progress|status|updates?)|any luck|what's happening|what are you doing(?: right)?|
  how far (?:along )?(?:are|have) you(?: (?:got|gotten|come|along|with (?:it|that|this)))?|
  how(?:'s| is) (?:it|that|everything) (?:going|coming along|looking)|
  how (?:much longer|much time|long)(?: (?:(?:will|does) (?:it|this|that) take|(?:is |is there )?left))?|
  what's taking (?:you )?so long|why is (?:it|this|that) taking so long|
  hurry up)(?: (?:yet|now|already|please|jarn))*[\s?!.]*$`
const OKAY_RE = phrase`^(?:(?:[ao]h|hm+)\b[\s,.!]*)?(?:(?:ok|okay|alright|all right|(?:that's )?fine|thanks|jarn)\b[\s,.!]*)+$`

const NOTHING_RE = phrase`
  ^(?:(?:ok|okay|alright|oh|no|actually|sorry|oops|great|cool|perfect|thanks|thank you|jarn)\b[\s,.!]*)*
  (?:(?:I'm|we're) (?:good|fine|ok|okay|all set)|(?:it|that)(?:'s| is) (?:fine|ok|okay|alright|all(?: good| I need)?)|
  all (?:good|set)|nothing|sorry(?: about that)?|oops|my (?:bad|mistake)|not you|
  (?:that|this) (?:was|is)n't for you|(?:I was|I'm|I am) (?:not )?talking to (?:\w+ )?\w+)
  (?:[\s,.!]+(?:thanks|thank you|jarn|then|for now))*[\s.!]*$`

/** Whether the words ask for nothing, as "that's all, thanks", "no, it's fine" and "sorry, not you" do. */
export const asksForNothing = (line: string): boolean =>
  matchCloser(line) !== undefined || NOTHING_RE.test(line.trim())

/** Whether the reply to a question such as "Which one?" or "When?" only takes the ask back. */
export const takesAskBack = (reply: string): boolean =>
  plainReply(reply) === 'no' || isInterruptWord(reply) || asksForNothing(reply)

/** Whether the user only wants to know if the running task is still at work, as "hello?" and "are you done?" do. */
export const isCheckIn = (line: string): boolean =>
  PROGRESS_RE.test(line.trim()) ||
  ['greeting', 'presence'].includes(matchIn(line, SMALL_TALK_PHRASES)?.id ?? '')

/** Whether words after a task only close the exchange. An "okay" to a question of Jarn's is an answer. */
export const isClosing = (reply: string, jarnAsked: boolean): boolean =>
  isThanks(reply) ||
  (!jarnAsked && (isRemark(reply) || asksForNothing(reply) || OKAY_RE.test(replyInEnglish(reply).trim())))

/**
 * Whether the user's latest words, such as "okay", are meant for what Jarn has said since its last question. The next ones
 * answer the question, unless these were only a "thanks" or a "stop it". Call it once for each turn.
 */
export function isForLaterLine(words: string, questions: Pick<HeldQuestions, 'hasSaidMore'>): boolean {
  if (!questions.hasSaidMore) return false
  const meaning = plainReply(words)
  const closes = isClosing(words, false)
  questions.hasSaidMore = isInterruptWord(words) ? meaning !== 'wait' : closes && meaning === null
  return closes && meaning !== 'no'
}
