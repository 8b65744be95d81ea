import { CONTRAST_RE, FRAGMENT_RE } from '../replies/short-lines.ts'
import { splitSpokenSentences } from '../speech/sentences.ts'
import { oneLine } from '../util/one-line.ts'
import { capitalised } from '../util/words.ts'
import { PERSONAL_PAGE_HEAD, userTurnsOfAsk } from './ask-turns.ts'
import { CORRECTION_LEAD_RE, stripCorrectionLead } from './corrections/leads.ts'
import { imperativeOf } from './imperative.ts'
import { hasVerbHead } from './verbs.ts'

export const TITLE_FALLBACK = 'Task'
const TITLE_MAX_WORDS = 8
const TITLE_MAX_CHARS = 56

const DANGLING: ReadonlySet<string> = new Set(
  `a an the and or but to of in on at for from with by into about my your this that is are then as so if when which who
  not no never without don't doesn't can't won't i`.split(/\s+/),
)

const URL_RE = /\b(?:https?:\/\/|www\.)\S+/gi
const URL_WITH_PREPOSITION_RE = /(?:\b(?:at|on|to|from|in|via) )?\b(?:https?:\/\/|www\.)\S+/gi
const LEAD_IN_RE =
  /^(?:(?:hey|hi|ok|okay|so|um|uh|jarn|please|just|(?:can|could|would|will) you(?: mind(?= \w+ing\b))?|i (?:want|need) you to|go ahead and)(?:[\s,]+|$))+/i
const ADDS_TO_TURN_RE =
  /^(?:no|not|don['’]?t|do not|only|except|yes|yeah|actually|instead|rather|but|and|also|sorry|wait|make (?:it|them|that)|the|use the other)\b/i

/** Whether a later turn of a conversation is a complete ask and not a correction of the first. */
const standsAlone = (turn: string) =>
  turn.split(' ').length >= 3 &&
  ![ADDS_TO_TURN_RE, CORRECTION_LEAD_RE, FRAGMENT_RE, CONTRAST_RE].some((form) => form.test(turn)) &&
  !/\binstead\W*$/i.test(turn)

/** The user's own words, without the wrapper in which an ask may travel. */
export function askUserWords(ask: string): string {
  const text = ask.replaceAll('\r', '').trim()
  if (text.startsWith(PERSONAL_PAGE_HEAD))
    return oneLine(/^"(.*?)" Page: /s.exec(text.slice(PERSONAL_PAGE_HEAD.length))?.[1] ?? '')
  const [first = '', ...later] = userTurnsOfAsk(text).map((turn) => oneLine(turn))
  return later.findLast(standsAlone) ?? first
}

/** Removes the marks around a whole text, but not those of a name at its end: delete the note "Plan B". */
function withoutOuterQuotes(text: string): string {
  const inner = text.replace(/^["'“”‘’]+|["'“”‘’]+$/g, '')
  return /["“”]|(?<!\p{L})['‘]/u.test(inner) ? text : inner
}

const tidy = (text: string) => withoutOuterQuotes(oneLine(text.replace(/ ?[—–] ?/g, ', '))).trim()

const peel = (text: string) => text.replace(LEAD_IN_RE, '')

function hostOf(address: string): string {
  const url = URL.parse(/^www\./i.test(address) ? `https://${address}` : address)
  return url ? url.hostname.replace(/^www\./, '') : ' '
}

function cut(text: string, maxWords: number): { text: string; clipped: boolean } {
  const words = text.split(' ')
  let count = 0
  while (
    count < Math.min(maxWords, words.length) &&
    words.slice(0, count + 1).join(' ').length <= TITLE_MAX_CHARS
  )
    count += 1
  if (count === 0) return { text: text.slice(0, TITLE_MAX_CHARS), clipped: true }
  if (count === words.length) return { text, clipped: false }

  const isCapitalised = (at: number) => /^[A-Z]/.test(words[at] ?? '')
  const dangles = (at: number) => DANGLING.has((words[at] ?? '').toLowerCase().replace(/[^a-z']/g, ''))
  // A name of several words is dropped whole.
  if (isCapitalised(count)) while (count > 1 && isCapitalised(count - 1)) count -= 1
  while (count > 1 && dangles(count - 1)) count -= 1
  return { text: words.slice(0, count).join(' '), clipped: true }
}

/** It begins a clause: in "find out why there is no actually open shop" nothing is taken back. */
const TAKES_BACK_RE =
  /[,.;!?…-]\s*(?:(?:actually|wait|sorry|oops)\W+no|no\W+(?:wait|actually|sorry|forget (?:it|that))|scratch that|h+m+)\b\W+(?:(?:wait|actually|sorry)\b\W+)*/i
/** The last detail of a clause, such as "at 7" or "about the dentist". */
const LAST_DETAIL_RE =
  /(?<=\S \S+) (?:about|at|by|called|for|from|in|named|of|on|to|with) (?:(?!\b(?:about|at|by|called|for|from|in|named|of|on|to|with)\b).)*$/i

/** "A note called Packing... actually no, not a note, make it a file" becomes "make it a file". */
function withoutTakenBack(text: string): string {
  const found = TAKES_BACK_RE.exec(text)
  if (!found) return text
  const correction = text.slice(found.index + found[0].length).replace(/^not [^,]*, /i, '')
  return hasVerbHead(imperativeOf(correction)) ? correction : text
}

const QUESTION_OR_WISH_RE =
  /\?$|^(?:what|who|when|where|why|how|which|is|are|am|was|were|have|do|does|did|can|could|will|should|i(?:['’]d| would)? (?:need|want|like))\b/i
const isRequest = (sentence: string) =>
  QUESTION_OR_WISH_RE.test(sentence) || hasVerbHead(imperativeOf(sentence))

/** "Tell Mara I'm coming at 7", of which "no wait, at 8" was cut off, becomes "Tell Mara I'm coming". */
function withoutStaleDetail(text: string, shown: string): string | undefined {
  const found = TAKES_BACK_RE.exec(text)
  if (!found || shown.length > found.index + found[0].length) return undefined
  return text.slice(0, found.index).replace(LAST_DETAIL_RE, '')
}

/**
 * The first sentence. When that is long and only leads up to a request, the first request that fits whole. A text that
 * opens with "Hi." stays whole.
 */
function titleSentence(text: string, maxWords: number): string {
  const [first = '', ...later] = splitSpokenSentences(text)
  const hasWords = (sentence: string) => sentence.split(' ').length >= 3
  const fits = (sentence: string) => hasWords(sentence) && !cut(sentence, maxWords).clipped
  if (later.length === 0 || !hasWords(first)) return text
  if (fits(first) || isRequest(first)) return first
  return later.find((sentence) => isRequest(sentence) && fits(sentence)) ?? first
}

/** Drops a clause of which only the verb is left: "Read the story and put" becomes "Read the story". */
function withoutLoneVerb(text: string): string {
  const [clause = '', separator, word = ''] = /(,| and| but| or)(?: then)? ([a-z]+)$/i.exec(text) ?? []
  // After "and" a word such as "order" is mostly a noun.
  const isVerb = hasVerbHead(separator === ',' ? `${word} it` : word)
  return isVerb ? text.slice(0, -clause.length) : text
}

/** In other languages than English, a lone "i" is an article or "and", as in "Lancia i test". */
export function withCapitalI(title: string): string {
  const isEnglish = isRequest(title.replace(/\?+$/, ''))
  return title.replace(
    isEnglish ? /(?<=^|\s)i(?=['’](?:m|ve|ll|d)\b|[\s,?!]|$)/g : /(?<=^|\s)i(?=['’](?:m|ve|ll|d)\b)/g,
    'I',
  )
}

function titleOf(ask: string, maxWords: number): { title: string; endsMidClause: boolean } {
  const words = askUserWords(ask)
  let text = tidy(words.replace(URL_WITH_PREPOSITION_RE, ' '))
  if (words.search(URL_RE) >= 0 && !peel(text).includes(' ')) text = tidy(words.replace(URL_RE, hostOf))
  text = titleSentence(withoutTakenBack(peel(text) || text), maxWords)

  const fitting = cut(text, maxWords)
  const stale = fitting.clipped ? withoutStaleDetail(text, fitting.text) : undefined
  const kept = stale === undefined ? fitting : { ...cut(stale, maxWords), clipped: true }
  const whole = kept.clipped ? withoutLoneVerb(kept.text) : kept.text
  const title = whole
    .replace(kept.clipped ? /[\s,;:(.!-]+$/ : /[\s,;:(-]+$/, '')
    .replace(/ (?=[,.;:](?: |$))/g, '')
  return {
    title: capitalised(withCapitalI(title)) || TITLE_FALLBACK,
    endsMidClause: kept.clipped && whole === kept.text && !/[,;:.!?]$/.test(whole),
  }
}

export const taskDisplayTitle = (ask: string, { maxWords = TITLE_MAX_WORDS } = {}): string =>
  titleOf(ask, Math.max(1, Math.min(Math.floor(maxWords), TITLE_MAX_WORDS))).title

const withEllipsis = ({ title, endsMidClause }: ReturnType<typeof titleOf>) =>
  endsMidClause ? `${title}…` : title

/** The display title, with an ellipsis when it ends in the middle of a clause. */
export const shownTaskTitle = (ask: string): string => withEllipsis(titleOf(ask, TITLE_MAX_WORDS))

/** "Tell Mara instead" and "the blue ones" say what was done in place of the first message. */
const NAMES_CHANGE_RE = /^(?:the|an?|at|on|in|to|for|with|from|just)\b/i

/** The title above the report of an ask. The first message of a corrected one would name what was not done. */
export function correctedTaskTitle(ask: string): string {
  const turns = userTurnsOfAsk(ask)
  const latest = (turns.length > 1 && turns.at(-1)) || ''
  if (CONTRAST_RE.test(latest)) return shownTaskTitle(latest)
  const correction = CORRECTION_LEAD_RE.test(latest) ? stripCorrectionLead(latest) : ''
  const namesChange = NAMES_CHANGE_RE.test(correction) || hasVerbHead(imperativeOf(correction))
  return shownTaskTitle(correction && namesChange ? correction : ask)
}
