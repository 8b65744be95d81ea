import { phrase } from '../util/phrase-pattern.ts'
import { choiceIndexOf } from './choices.ts'
import { replyInEnglish } from './other-languages.ts'

/** "Other" answers nothing: the question stays open, or the words are a new ask. */
export type ReplyMeaning = 'yes' | 'no' | 'wait' | 'other'

export interface AskedQuestion {
  /** The label of the yes, then that of the no. */
  choices?: readonly string[]
  /** The verbs of what the question would do. "Send it" approves no deletion. */
  verbs?: readonly string[]
  /** The question is whether to go on, so "keep going" and "don't stop" are a yes. */
  goesOn?: boolean
  /** Jarn only offers something harmless, so "I'd love that" accepts it and "maybe later" declines it. */
  isOffer?: boolean
}

const WORDS_MAX = 12

const THING = phrase`(?:all of )?(?:it|that|this|them|these|those)(?: (?:all|both|one|ones))?`
const FILLER = phrase`jarn|um+|uh+|er|oh|hey|well|so|and|but|then|now|just|actually|sorry|please|thanks|thank you|for now`
const POLITE = phrase`ok|okay|(?:can|could|would|will) you|you (?:can|need to|have to)`
/** They add nothing to a yes. */
const PRAISE = phrase`all of (?:it|them)|(?:(?:it|that) )?looks (?:good|great|fine)|(?:that's )?(?:good|great|fine|perfect|right|cool)`

const YES = phrase`yes|yeah|yep|yup|yea|sure(?: thing| why not)?|exactly|that's right|ok|okay|alright|all right|absolutely|definitely|certainly|of course|
  (?:that's )?correct|confirm(?:ed)?|approved?|proceed|go ahead|go for it|do ${THING}|please do|let's do ${THING}|
  sounds (?:good|great|fine|perfect)|(?:that )?works for me|that works|I (?:do|said yes)|I'm sure|(?:of course )?you (?:can|may)|hell yes|fine (?:by|with) me|by all means|no problem`
const GOES_ON = phrase`(?:let (?:them|it) )?(?:keep (?:going|at it|working|on)|go on|carry on|continue|resume)|
  (?:no )?(?:don't|do not) (?:stop|cancel|quit)(?: ${THING})?`
const ACCEPTS = phrase`y|please|show me|I will|go on|why not|(?:that|it)(?: would|'d) be (?:good|great|nice|lovely|helpful)|
  I(?:'d| would) (?:like|love) (?:that|it|to)`
/** "Great" and "oh, okay" may be about the answer above an offer. */
const REMARK_RE = phrase`^(?:great|cool|perfect|oh)(?: (?:ok|okay|alright|thanks|thank you))* $`

const NO = phrase`no|nope|nah|no (?:way|need)|hell no|never ?mind|nvm|(?:maybe )?later|I don't(?: think so)?|I said no|I'd rather you didn't|
  let ${THING} be|hold off(?: on ${THING})?|not (?:(?:right |just )?now|yet|today)|
  (?:absolutely|definitely|certainly|of course|better|(?:I'd )?rather) not|
  (?:cancel|stop|forget|scrap|skip|drop|abort|quit)(?: (?:about )?${THING})?|leave ${THING}(?: (?:alone|be|out))?|
  (?:I |I've |I have )?changed my mind|I (?:don't|do not) want (?:to|${THING})`
const DRAFT = phrase`(?:as|in) (?:a |my |the )?drafts?`
const KEEPS_DRAFT = phrase`(?:leave|keep|save) ${THING} (?:(?:there|open|unsent)(?: ${DRAFT})?|${DRAFT})(?: for now)?`
const KEEPS = phrase`(?:(?:yes|yeah|sure|of course) )?(?:keep|leave|save|remember) ${THING}`
const ENOUGH = phrase`(?:that's )?enough|that's (?:all|it)|I'm (?:good|done)|(?:we're|all) (?:good|done)`
const DECLINES = phrase`n|not (?:necessary|needed)|(?:maybe )?(?:another time|some other time)|
  maybe tomorrow|never|
  that's (?:all|it)|I'm (?:good|fine|ok|okay)|it's (?:fine|ok|okay)|all good|nothing(?: else)?`
/** These may follow "don't". */
const ACTS =
  'do bother run send delete remove erase trash post publish submit share pay buy order book change save move replace'
const REMOVES = new Set(['delete', 'remove', 'trash', 'erase', 'forget'])
/** "Don't stop" refuses only a question about stopping. */
const ENDS = ['stop', 'cancel', 'quit', 'forget']
/** "Decline it" accepts a question about declining. */
const REFUSES = ['decline', 'reject', 'deny']
/** "Send it off" sends it, but "call it off" is no call. */
const WITH_PARTICLE = ['send', 'fire', 'throw']

const MOMENT = phrase`(?:a|one) (?:sec(?:ond)?|moment|minute)`
const PAUSE = phrase`wait|hold on|hang on|h+m+|(?:(?:give me|gimme|I need|for) )?${MOMENT}|
  (?:let me|I (?:have|need|want) to) (?:(?:think|check|see|find|look|read)(?: (?:(?:about|at|for) )?(?:${THING}|the [a-z]+))?|have a look)(?: first)?`

const anyOf = (phrases: readonly RegExp[]) => `(?:${phrases.map(({ source }) => source).join('|')})`
/** Matches a text that consists of such phrases and fillers, and has one of the phrases. */
export const consistsOf = (phrases: readonly RegExp[], fillers: readonly RegExp[]) =>
  new RegExp(String.raw`^(?=(?:.* )?${anyOf(phrases)}\.? )(?:${anyOf([...phrases, ...fillers])}\.? )+$`, 'i')

const WAIT_RE = consistsOf([PAUSE], [FILLER, POLITE, phrase`no|whoa`])
/** "Hmm, no" refuses, and "no, wait" waits. */
const ENDS_IN_NO_RE = phrase`\b(?:no|nope|nah)(?: (?:thanks|thank you|sorry))? $`

/** "OK 👎" is no yes. */
const SIGNS: [RegExp, string][] = [
  [/[👍👌✅]/gu, ' yes '],
  [/[👎❌🚫⛔🛑✋]/gu, ' no '],
]

/** Keeps of the punctuation only the end of a sentence: "Don't. Stop." is no "don't stop". */
export const spoken = (reply: string) =>
  SIGNS.reduce((text, [sign, word]) => text.replace(sign, word), replyInEnglish(reply))
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(/(?<![.!;:…])[.!;:…]+(?=\s)/g, '. ')
    .replace(/[^\p{L}\p{N}.]+|\.(?! )/gu, ' ')
    .replace(/ +/g, ' ')
    .trim()

function refusals({ verbs = [], goesOn, isOffer }: AskedQuestion): RegExp[] {
  const ends = ENDS.filter((verb) => !verbs.includes(verb))
  const doNot = phrase`(?:don't|do not)(?! ${ends}\b)(?: ${[...ACTS.split(' '), ...verbs]})?
    (?: ${THING})?(?: (?:now|yet|today))?`
  const isRefusal = REFUSES.some((verb) => verbs.includes(verb))
  const removes = verbs.some((verb) => REMOVES.has(verb))
  return [
    ...[NO, doNot, KEEPS_DRAFT],
    ...(isRefusal ? [] : [phrase`${REFUSES}(?: ${THING})?`]),
    ...(removes ? [KEEPS] : []),
    ...(goesOn ? [ENOUGH] : []),
    ...(isOffer ? [DECLINES] : []),
  ]
}

/** What a reply to a question means. It counts as a whole: a sentence that only contains a yes is none. */
export function readReply(reply: string, question: AskedQuestion = {}): ReplyMeaning {
  const { choices, verbs = [], goesOn, isOffer } = question
  const said = spoken(reply)
  if (choices) {
    const labelled = choices.map(spoken).indexOf(said)
    const index = labelled < 0 ? choiceIndexOf(said, choices.length) : labelled
    if (index >= 0) return (['yes', 'no'] as const)[index] ?? 'other'
  }
  const text = `${said} `
  if (!said || said.split(' ').length > WORDS_MAX) return 'other'
  const isNoAtLast = ENDS_IN_NO_RE.test(text)
  if (WAIT_RE.test(text)) return isNoAtLast ? 'no' : 'wait'

  const particled = WITH_PARTICLE.filter((verb) => verbs.includes(verb))
  const agrees = [
    YES,
    ...(verbs.length > 0 ? [phrase`${verbs}(?: (?:${THING}|her|him))?`] : []),
    ...(particled.length > 0 ? [phrase`${particled}(?: ${THING})? (?:off|away)`] : []),
    ...(goesOn ? [GOES_ON] : []),
    ...(isOffer ? [ACCEPTS] : []),
  ]
  const isYes = consistsOf(agrees, [FILLER, PRAISE]).test(text)
  const isNo = consistsOf(refusals(question), [FILLER, POLITE]).test(text)
  if (isYes === isNo) return 'other'
  // "OK?" asks back, and "Yeah, right" doubts.
  const doubts =
    /[?？؟]/.test(reply) || /^(?:yeah|sure) right $/.test(text) || (isOffer && REMARK_RE.test(text))
  return isNo ? 'no' : doubts ? 'other' : 'yes'
}

export function yesOrNo(reply: string, question?: AskedQuestion): 'yes' | 'no' | null {
  const meaning = readReply(reply, question)
  return meaning === 'yes' || meaning === 'no' ? meaning : null
}

const LEADING_YES = phrase`^(?:(?:${YES})\b[\s,.!—-]*)+(?:please\b[\s,.!]*)?`

/** Returns what follows the yes with which a reply begins, or null when it begins with none. */
export function afterYes(reply: string): string | null {
  const text = reply.trim()
  const match = LEADING_YES.exec(text)
  return match && text.slice(match[0].length)
}
