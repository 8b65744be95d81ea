import { trimEndChars } from '../util/trim-chars.ts'
import { withSpansHeld } from './held-spans.ts'
import { stripMarkdown } from './markdown.ts'

/**
 * Web addresses, and the comma after an abbreviation as in "5th Ave., Floor 2". An address ends before trailing
 * punctuation and emphasis marks, which belong to the sentence.
 */
const HELD_RE = /(?<=\p{L})\.,(?= )|\b(?:https?:\/\/|www\.)[^\s<>"`)\]]*[^\s<>"`)\].,;:!?*]/giu

const DAY_OR_MONTH = [
  '(?:mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?|sun)(?:day)?|jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?',
  'may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?',
].join('|')
/**
 * The dash of a range, as in "10 AM – 6 PM", "$5–$10" or "Monday – Friday". Its ends are alike: in "iPhone 15 – $799" and
 * "at 3 pm – 15 minutes", the dash joins two parts of a sentence.
 */
const RANGE_DASH_RE = new RegExp(
  [
    String.raw`(?<=\d) ?[—–] ?(?=\d)`,
    String.raw`(?<=[$€£¥]\d[\d.,]*[kmb]?) ?– ?(?=[$€£¥]\d)`,
    String.raw`(?<=\d ?(?:[%€]|°[cf]?)) ?– ?(?=\d[\d.,]* ?[%€°])`,
    String.raw`(?<=\d ?[ap]\.?m\.?) ?– ?(?=\d[\d:]* ?[ap]\.?m\b)`,
    String.raw`(?<=\b(?:${DAY_OR_MONTH})) ?– ?(?=(?:${DAY_OR_MONTH})\b)`,
  ].join('|'),
  'giu',
)

function dashesToCommas(text: string): string {
  return text
    .replace(RANGE_DASH_RE, '–')
    .replace(/ ?[—–] ?$|^ ?[—–] ?/gm, '')
    .replace(/ ?— ?/g, ', ')
    .replace(/ – ?|– |(?<![\p{L}\p{N}\p{Sc}%°.])–|–(?![\p{L}\p{N}\p{Sc}])/gu, ', ')
}

function withoutStrayCommas(text: string): string {
  const tidied = text
    .replace(/([.!?;:,])(?: *,)+ */g, '$1 ')
    .replace(/, *(?=[.!?;:](?!\w))/g, '')
    .replace(/^ *, */gm, '')
  return trimEndChars(tidied, ', ')
}

const singleSpaced = (text: string) => text.replace(/[ \t]+/g, ' ')

/** Removes markdown, dashes and stray commas. Web addresses stay as they are. */
export function toPlainText(text: string | null | undefined): string {
  const plain = withSpansHeld(text ?? '', HELD_RE, (masked) =>
    withoutStrayCommas(dashesToCommas(singleSpaced(stripMarkdown(masked)))),
  )
  // A full stop that begins a word, as in "the .env file", keeps the space before it.
  return singleSpaced(plain)
    .replace(/ (?=[,;:]|[!?](?![.!?])|\.(?![.!?\w]))/g, '')
    .replace(/^ | $/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
