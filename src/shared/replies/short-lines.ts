// Short lines that only make sense next to a running task or an open question.

import { phrase } from '../util/phrase-pattern.ts'
import { replyInEnglish } from './other-languages.ts'

const INTERRUPT_RE = phrase`
  ^(?:(?:ok|okay|alright|yes|yeah|yep|no|whoa|please|jarn|actually|I said|you can|I (?:want|need) you to|
  (?:oh|hey|just|(?:can|could|would|will) you|you (?:need|have) to)(?!,? (?:wait|hold|hang)))[\s,]+)*
  (?:(?:stop|cancel|abort|quit|wait|hold on|hang on|never ?mind|forget (?:about )?it|(?:that(?:'s| is) )?enough)
  (?: (?:it|that|this|everything|then|already|(?:(?:right|for) )?(?:now|there)|(?:the|this|that|my) (?:current )?task|
  doing (?:it|that|this)|(?:what|whatever|everything) you(?:'re| are) doing|typing|clicking|scrolling|
  talking|speaking|reading|(?:for )?(?:a|one) (?:sec(?:ond)?|minute|moment)))*[\s,.!?]*(?:no\b[\s,.!?]*)*)+
  (?:(?:please|thanks|thank you|jarn)[\s,.!?]*)*$`

const QUIET_RE = phrase`
  ^(?:(?:ok|okay|no|please|jarn|oh|hey|just|you can|(?:can|could|would|will) you)[\s,]+)*
  (?:(?:stop|(?:that(?:'s| is) )?enough) (?:talking|speaking)|don't (?:talk|speak)|(?:stop reading|don't read) (?:(?:it|that|this) )?(?:aloud|out(?: loud)?)|
  (?:be )?(?:quiet|silent)|silence|hush|shush|shh+|shut up)
  (?:[\s,]+(?:now|already|please|thanks|thank you|jarn|for (?:a|one) (?:sec(?:ond)?|minute|moment|while|bit)))*[\s.!?]*$`

/** A line that adjusts the task under way, such as "no, the blue one" or "don't send it". "Don't do that" ends it. */
export const STEER_RE =
  /^(?:(?:don['’]?t|do not) (?!do\b|disturb\b|worry\b(?! about\b))\w+|only|except|actually|instead|rather|but|no,|not (?:that|this|the|there)|the other one|use the other|i meant|make (?:it|them|that)|(?:go |a bit )?(?:faster|slower)|skip (?:it|that|this)(?! (?:song|track|ad|video|episode)\b)|leave (?:it|that) out)(?!\w)|\binstead[.!]*$/i

/** A line that can only be about the task under way or the one before, such as "the blue one" and "shorter please". */
export const FRAGMENT_RE = phrase`
  ^(?:(?:just )?the (?:\w+ ){1,2}ones?|just the \w+(?: \w+)?|
  (?:(?:a (?:bit|little)|much|even) )?(?:shorter|longer|bigger|smaller|simpler))
  (?:,? please)?[.!]*$`

/** A line that replaces a detail, such as "Tuesday, not Monday" and "not to Tomas, to Mara". */
export const CONTRAST_RE = phrase`
  ^(?:(?:I mean|I said|it's) )?(?:[^\s,]+(?: [^\s,]+){0,2}, not [^\s,]+(?: [^\s,]+){0,2}|
  not (?!now\b|yet\b|today\b|you\b)[^\s,]+(?: [^\s,]+){0,2}, (?!(?:thanks|thank|please|sorry|jarn|ok|okay|wait)\b)[^\s,]+(?: [^\s,]+){0,2})[.!]*$`

export const BARE_DEIXIS_RE =
  /^(?:(?:do|try) )?(?:it|this|that|these|those|them)(?: ones?)?(?: again)?[\s.!?]*$/i

export const isInterruptWord = (line: string): boolean => INTERRUPT_RE.test(replyInEnglish(line).trim())

/** Whether the line only silences the voice, as "stop talking" does. A running task goes on. */
export const isQuietAsk = (line: string): boolean => QUIET_RE.test(line.trim())
