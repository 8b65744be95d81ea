import { phrase } from '../util/phrase-pattern.ts'
import { choiceNamed } from './choices.ts'
import { replyInEnglish } from './other-languages.ts'

export type PlainReply = 'yes' | 'no' | 'wait'

/** What a plain reply can refer to. */
export interface AskedQuestion {
  /** The label of the yes, then that of the no. */
  choices?: readonly string[]
  /** The verbs of what the question would do. "Send it" approves no deletion. */
  verbs?: readonly string[]
}

/** Longer replies say more than that, and the patterns would be slow on them. */
const WORDS_MAX = 12

const ALL = phrase`all of (?:it|them)|(?:it|them) all|both(?: of them)?|all`
const THING = phrase`it|that|this|them|these|those|${ALL}`
const FILLER = phrase`jarn|um+|uh+m*|erm?|hm+|[ao]h|hey|well|and|please|thanks|thank you|now|then|sorry`
const YES = phrase`yes|yeah|yep|yup|yea|sure|ok|okay|alright|all right|of course|absolutely|definitely|exactly|correct|go ahead|do it|please do|
  I'm sure|you (?:can|may)`
const ENDS = phrase`stop|cancel|forget|leave|skip|drop|abort|quit`
/** Wider than the yes, because a refusal changes nothing. "Don't stop" refuses only a question about stopping. */
const NO = phrase`no|nope|nah|(?:don't|do not)(?! (?:${ENDS}) )(?: (?:do|bother)(?: (?:${THING}))?)?|not (?:(?:right |just )?now|yet|today)|I don't (?:think so|want (?:to|${THING}))|
  I'd rather you didn't|hold off|(?:maybe )?later|never ?mind|nvm|
  (?:absolutely|definitely|certainly|of course|better|(?:I'd )?rather) not|(?:I |I've |I have )?changed my mind|I said no|
  (?:${ENDS})(?: (?:${THING}))?(?: (?:alone|be|open|there))?`
const KEEPS = phrase`(?:(?:yes|sure) )?keep (?:${THING})`
/** "Keep it" refuses these. */
const REMOVES = ['delete', 'remove', 'trash', 'forget']
const WAIT = phrase`wait|hold on|hang on|(?:just )?(?:a|one) (?:sec(?:ond)?|minute|moment)`

/** "Wait, no" refuses, and "no, wait" waits. */
const ENDS_IN_NO_RE = phrase`\b(?:no|nope|nah)(?: (?:thanks|thank you|sorry))* $`

const anyOf = (phrases: readonly RegExp[]) => `(?:${phrases.map(({ source }) => source).join('|')})`
/** Matches a text that consists of such phrases and fillers, and has one of the phrases. */
const consistsOf = (phrases: readonly RegExp[], fillers: readonly RegExp[]) =>
  new RegExp(String.raw`^(?=(?:.* )?${anyOf(phrases)}\.? )(?:${anyOf([...phrases, ...fillers])}\.? )+$`, 'i')

const WAIT_RE = consistsOf([WAIT], [FILLER, phrase`no|ok|okay|actually`])
/** "Oh, okay" and "hm, okay" may only take note of something, as "fine" may. */
const TAKES_NOTE_RE = phrase`^(?:[ao]h|hm+)\.? (?:(?:ok|okay|alright|all right|then|thanks|thank you|jarn)\.? )+$`

/** "OK 👎" is no yes. A letter counts only as the whole reply: "Y…" is Spanish for "And…". */
const SIGNS: [RegExp, string][] = [
  [/^\s*y\.?\s*$/i, 'yes'],
  [/^\s*n\.?\s*$/i, 'no'],
  [/[👍👌✅]/gu, ' yes '],
  [/[👎❌🚫⛔🛑✋]/gu, ' no '],
]

/** Keeps of the punctuation only the end of a sentence: "Don't. Stop." is no "don't stop". */
const spoken = (reply: string) =>
  SIGNS.reduce((text, [sign, word]) => text.replace(sign, word), replyInEnglish(reply))
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(/(?<![.!;:…])[.!;:…]+(?=\s)/g, '. ')
    .replace(/[^\p{L}\p{N}.]+|\.(?! )/gu, ' ')
    .replace(/ +/g, ' ')
    .trim()

/**
 * Reads a reply that is nothing but a yes, a no or a request to wait, in the usual languages. It may repeat one of the
 * question's own `verbs`, as in "yes, delete them". Returns null for everything else: then only the model can tell.
 */
export function plainReply(reply: string, verbs: readonly string[] = []): PlainReply | null {
  // "OK?" asks back.
  if (/[?？؟]/.test(reply)) return null
  const text = `${spoken(reply)} `
  if (text.split(' ').length > WORDS_MAX + 1 || TAKES_NOTE_RE.test(text)) return null
  if (WAIT_RE.test(text)) return ENDS_IN_NO_RE.test(text) ? 'no' : 'wait'
  const acts = verbs.length > 0 ? [phrase`${verbs}(?: (?:${THING}|her|him))?(?: away| to the trash)?`] : []
  const refusals = verbs.length > 0 ? [phrase`(?:don't|do not) ${verbs}(?: (?:${THING}))?`] : []
  if (REMOVES.some((verb) => verbs.includes(verb))) refusals.push(KEEPS)
  const isYes = consistsOf([YES, ...acts], [FILLER, ALL]).test(text)
  const isNo = consistsOf([NO, ...refusals], [FILLER, phrase`ok|okay|actually`]).test(text)
  // "Cancel it" may mean the question or what it asks about.
  return isYes === isNo ? null : isYes ? 'yes' : 'no'
}

/** Reads a plain yes or no, or the choice that stands for it. */
export function yesOrNo(reply: string, { choices = [], verbs }: AskedQuestion = {}): 'yes' | 'no' | null {
  const named = choiceNamed(reply, choices)
  if (named !== undefined) return named === choices[0] ? 'yes' : 'no'
  const meaning = plainReply(reply, verbs)
  return meaning === 'wait' ? null : meaning
}

const LEADING_YES = phrase`^(?:(?:${YES})\b[\s,.!—-]*)+(?:please\b[\s,.!]*)?`

/** Returns what follows the yes with which a reply begins, or null when it begins with none. */
export function afterYes(reply: string): string | null {
  const text = reply.trim()
  const match = LEADING_YES.exec(text)
  return match && text.slice(match[0].length)
}
