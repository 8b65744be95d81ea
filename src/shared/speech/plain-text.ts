import { trimEndChars } from '../util/trim-chars.ts'
import { withSpansHeld } from './held-spans.ts'
import { stripMarkdown } from './markdown.ts'

/** Ends before trailing punctuation and emphasis marks, which belong to the sentence. */
const WEB_ADDRESS_RE = /\b(?:https?:\/\/|www\.)[^\s<>"`)\]]*[^\s<>"`)\].,;:!?*]/gi

function dashesToCommas(text: string): string {
  return text
    .replace(/(?<=\d) ?[—–] ?(?=\d)/g, '–')
    .replace(/ ?[—–] ?$|^ ?[—–] ?/gm, '')
    .replace(/ ?— ?/g, ', ')
    .replace(/ – ?|– |(?<![\p{L}\p{N}])–|–(?![\p{L}\p{N}])/gu, ', ')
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
  const plain = withSpansHeld(text ?? '', WEB_ADDRESS_RE, (masked) =>
    withoutStrayCommas(dashesToCommas(singleSpaced(stripMarkdown(masked)))),
  )
  // A full stop that begins a word, as in "the .env file", keeps the space before it.
  return singleSpaced(plain)
    .replace(/ (?=[,;:]|[!?](?![.!?])|\.(?![.!?\w]))/g, '')
    .replace(/^ | $/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
