import { hasVerbHead } from '../asks/verbs.ts'
import { oneLine } from '../util/one-line.ts'
import { trimEndChars } from '../util/trim-chars.ts'
import { stripCitations } from './citations.ts'
import { spokenLocations } from './forms/locations.ts'
import { FENCED_BLOCK_RE, MARKDOWN_LINK_RE, stripEmphasis } from './markdown.ts'
import { sentencesOf } from './sentences.ts'
import { wordCount } from './word-count.ts'

const FULL_ANSWER_WORDS = 85
/** A longer list of names is cut to its first ones and a count. */
const NAMES_WORDS = 24
const NAME_MAX_WORDS = 4
const NAMES_KEPT = 3
/** "Sure!" or "Two options." answers nothing yet, so the list after it is the answer. */
const LEAD_WORDS = 2
const SHORT_ANSWER_RE = /^(?:yes|yep|yeah|no|nope|done|[$€£]?\d[\d.,]*%?)[.!]$/i
/** The line break of a sentence that goes on in the next line. */
const WRAP_RE = /(?<=^.{40,}[^\s.!?:|])\n[ \t]*(?=\p{Ll})/gmu
const MARKED_TITLE_RE = /^\s*(?:#{1,6} .*|\*\*[^*]+\*\*)\s*$/
const LIST_MARKER_RE = /^\s*(?:[-*•]|\d+[.)])\s+/
/** An address that its sentence cannot do without, as in "Your page is at https://example.com". */
const NEEDED_ADDRESS_RE =
  /(?<=\b(?:at|to|on|from|in|via|with|is|are|see|visit|open|and|or) )https?:\/\/\S+|(?<=\w:? )https?:\/\/\S+(?= [a-z])/gi
const ADDRESS_LINE_RE = /^[ \t]*<?https?:\/\/\S+$/gim
const SPARE_ADDRESS_RE = / ?\(https?:\/\/[^\s()]*\)|<?https?:\/\/\S+/gi
/** "Source: https://example.com" after the answer. */
const SOURCE_RE = /(?<=[.!?,;)]\s+|\S\s*\n\s*)\p{L}+: ?<?https?:\/\/\S+/gu
/** "Done! 🎉" The emoji of "Ana replied 👍" is part of what is said. */
const DECORATION_RE = /(?<=[.!?…])(?: *\p{RGI_Emoji})+/gv
/** The arrow of a path through menus, as in "Settings → General". */
const MENU_ARROW_RE = /(?<=\p{L}{3}["'”’]?) (?:→|›|->|>) (?=["'“‘]?\p{Lu})/gu
const LINE_MARKER_RE = /^\s*(?:#{1,6}|>|(?:[-*•]|\d+[.)])(?:\s+\[[ x]\])?)\s+/i

/** Drops the leading sentences that only introduce the next line, such as "Here is what I found:". */
export function stripLeadingColonIntroducers(text: string): string {
  const lines = text.trim().split('\n')
  while (lines.length > 1) {
    const words = stripEmphasis(lines[0]!.replace(LINE_MARKER_RE, '')).trim()
    // An item may have items of its own.
    if (words && (!/[:：]$/.test(words) || LIST_MARKER_RE.test(lines[0]!))) break
    const answer = sentencesOf(words).slice(0, -1).join(' ')
    if (answer) {
      lines[0] = answer
      break
    }
    lines.shift()
  }
  return lines.join('\n').trim()
}

/** The cells of a table's row. A "|" within inline code, as in `ls | wc -l`, separates none. */
const cellsOf = (line: string) =>
  line
    .split(/\|(?=(?:[^`]*`[^`]*`)*[^`]*$)/)
    .map((cell) => oneLine(stripEmphasis(cell.replace(MARKDOWN_LINK_RE, '$2'))))
    .filter(Boolean)

function proseSentence(line: string): string {
  const unlinked = line
    .replace(LINE_MARKER_RE, '')
    .replace(MARKDOWN_LINK_RE, '$2')
    .replace(NEEDED_ADDRESS_RE, spokenLocations)
    .replace(SPARE_ADDRESS_RE, '')
  const words = oneLine(stripEmphasis(unlinked)).replace(MENU_ARROW_RE, ', ')
  return !words || /[.!?。！？]["'”’“»)\]]*$/.test(words) ? words : `${trimEndChars(words, ':：,;')}.`
}

/** Cuts a long list of names, but not the steps of a guide. Each of its sentences is one item. */
function shortList(items: string[]): string[] {
  const isLong = wordCount(items.join(' ')) > NAMES_WORDS
  const areSteps = items.filter(hasVerbHead).length > items.length / 2
  if (!isLong || areSteps || items.some((item) => wordCount(item) > NAME_MAX_WORDS)) return items
  return [...items.slice(0, NAMES_KEPT), `And ${items.length - NAMES_KEPT} more.`]
}

/** The parts of an answer as sentences, up to a list that gives the details of what was said before it. */
function spokenParts(text: string): string[] {
  const parts: string[] = []
  let items: string[] = []
  let pastHeader = false
  let isHeading = false
  let hasList = false
  const endList = () => {
    hasList ||= items.length > 0
    parts.push(...shortList(items))
    items = []
  }
  const lines = text.split('\n')
  // A table of one column has its bars at both ends.
  const isRow = (line = '') => cellsOf(line).length > 1 || /^\s*\|.+\|\s*$/.test(line)
  for (const [at, line] of lines.entries()) {
    const [first, ...others] = cellsOf(line)
    const details = others.filter((cell) => !/^<?https?:\/\/\S+$/i.test(cell)).join(', ')
    if (isRow(line) && (isRow(lines[at - 1]) || isRow(lines[at + 1]))) {
      endList()
      const isSeparator = /^[|:\s-]+$/.test(line)
      if (pastHeader && !isSeparator) parts.push(`${first}${details && `: ${trimEndChars(details, '.!?')}`}.`)
      pastHeader = true
      continue
    }
    pastHeader = false
    const sentence = proseSentence(line)
    if (LIST_MARKER_RE.test(line)) {
      const lead = parts.join(' ')
      const isAnswered = wordCount(lead) > LEAD_WORDS || SHORT_ANSWER_RE.test(lead)
      // "Cons:" heads another list like the one before it. "Details:" is not said without its list.
      if (isAnswered && !(isHeading && hasList)) {
        if (isHeading && parts.length > 1) parts.pop()
        break
      }
      if (sentence) items.push(sentence)
    } else if (sentence && items.length > 0 && /^\s/.test(line)) {
      // An indented line belongs to the item above it.
      items.push(`${items.pop()} ${sentence}`)
    } else if (sentence) {
      endList()
      parts.push(sentence)
      const isShortTitle = MARKED_TITLE_RE.test(line) && wordCount(sentence) <= LEAD_WORDS
      isHeading = isShortTitle || /[:：]\s*$/.test(stripEmphasis(line))
    }
  }
  endList()
  return parts
}

/** Returns an answer as whole sentences within a word limit, or "" when nothing of it can be said. */
export function spokenFullAnswer(text: string, words = FULL_ANSWER_WORDS): string {
  if (text.includes('{{')) return ''
  const spoken = spokenParts(
    stripLeadingColonIntroducers(
      stripCitations(text.replace(FENCED_BLOCK_RE, ' ').replace(DECORATION_RE, ''))
        .replace(ADDRESS_LINE_RE, '')
        .replace(SOURCE_RE, '')
        .replace(WRAP_RE, ' '),
    ),
  ).join(' ')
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
