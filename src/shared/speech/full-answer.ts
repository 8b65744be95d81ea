import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { FENCED_BLOCK_RE, MARKDOWN_LINK_RE, stripEmphasis } from './markdown.ts'
import { sentencesOf } from './sentences.ts'
import { wordCount } from './word-count.ts'

const FULL_ANSWER_WORDS = 85
const LIST_MARKER_RE = /^\s*(?:[-*•]|\d+[.)])\s+/
const LINE_MARKER_RE = /^\s*(?:#{1,6}|[-*•]|\d+[.)])\s+/

/** Drops the leading lines that only introduce what follows, such as "Here is what I found:". */
export function stripLeadingColonIntroducers(text: string): string {
  const lines = text.trim().split('\n')
  const first = lines.findIndex((line, at) => {
    const words = stripEmphasis(line.replace(LINE_MARKER_RE, '')).trim()
    return at === lines.length - 1 || (words !== '' && !words.endsWith(':'))
  })
  return lines.slice(first).join('\n').trim()
}

const cellsOf = (line: string) =>
  line
    .split('|')
    .map((cell) => oneLine(stripEmphasis(cell)))
    .filter(Boolean)

function proseSentence(line: string): string {
  const unlinked = line
    .replace(LINE_MARKER_RE, '')
    .replace(MARKDOWN_LINK_RE, '$2')
    .replace(/https?:\/\/\S+/gi, '')
  const words = oneLine(stripEmphasis(unlinked))
  return !words || /[.!?]["'”’)\]]*$/.test(words) ? words : `${trimEndChars(words, ':')}.`
}

/** The prose and table rows of an answer as sentences, up to its first list. */
function spokenParts(text: string): string[] {
  const parts: string[] = []
  let pastHeader = false
  for (const line of text.split('\n')) {
    const [first, ...others] = cellsOf(line)
    if (others.length > 0) {
      const isSeparator = /^[|:\s-]+$/.test(line)
      if (pastHeader && !isSeparator) parts.push(`${first}: ${trimEndChars(others.join(', '), '.!?')}.`)
      pastHeader = true
      continue
    }
    pastHeader = false
    if (LIST_MARKER_RE.test(line) && parts.length > 0) break
    const sentence = proseSentence(line)
    if (sentence) parts.push(sentence)
  }
  return parts
}

/** Returns an answer as whole sentences within a word limit, or "" when nothing of it can be said. */
export function spokenFullAnswer(text: string, words = FULL_ANSWER_WORDS): string {
  if (text.includes('{{')) return ''
  const spoken = spokenParts(stripLeadingColonIntroducers(text.replace(FENCED_BLOCK_RE, ' '))).join(' ')
  if (wordCount(spoken) <= words) return spoken
  const kept: string[] = []
  let count = 0
  for (const sentence of sentencesOf(spoken)) {
    count += wordCount(sentence)
    if (count > words && kept.length > 0) break
    kept.push(sentence)
  }
  return kept.join(' ')
}
