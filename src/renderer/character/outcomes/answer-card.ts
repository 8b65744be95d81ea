import type { AnswerExtras, AnswerSection } from '../../../shared/answers/records.ts'
import { correctedTaskTitle, TITLE_FALLBACK } from '../../../shared/asks/display-title.ts'
import { mathToPlainText } from '../../../shared/speech/latex.ts'
import { stripEmphasis } from '../../../shared/speech/markdown.ts'

const TITLE_MAX = 60
const RECORDS_MAX = 20
const RECORD_TITLE_MAX = 120
const RECORD_META_MAX = 160

const BULLET = /^\s*[-*•]\s+(.+)$/
const PILL_RE = /(?<=.)\(([^()]{1,24})\)$/s
/**
 * The dash of a range, as in "9:00 AM – 9:30 AM Call" or "Monday – Friday: closed". The number before it is a time only
 * when it looks like one or stands alone: "Bus 42 – 5:30 PM" has none.
 */
const RANGE_DASH =
  /(?<=(?:^\d+|\d[:.]\d\d|\d ?[ap]\.?m\.?)(?: ?[ap]\.?m\.?)?)\s[—–]\s(?=\d{1,2}(?:[:.]\d\d| ?[ap]\.?m))|(?<=^\S+)\s[—–]\s(?=\S+:\s)/
const SEPARATOR_RE = new RegExp(String.raw`(?!${RANGE_DASH.source})\s[—–]\s|:\s`, 'i')

interface RecordItem {
  title: string
  meta?: string
  pill?: string
}

export interface AnswerCard {
  answer: string
  sections: AnswerSection[]
  title?: string
}

export function deriveLoopAnswerTitle(
  cardTitle: string | undefined,
  ask: string,
  extras?: AnswerExtras,
): string {
  const own = cardTitle?.trim()
  if (own && own.toLowerCase() !== 'jarn') return own.slice(0, TITLE_MAX)
  const title = correctedTaskTitle(ask)
  if (title !== TITLE_FALLBACK) return title
  const onlyCard = extras?.cards?.length === 1 ? extras.cards[0] : undefined
  return onlyCard?.title.trim().slice(0, TITLE_MAX) || 'Answer'
}

/** Reads a list item of the form "title — detail (tag)". */
export function recordOf(bullet: string): RecordItem | undefined {
  const plain = stripEmphasis(mathToPlainText(bullet)).trim()
  const pill = PILL_RE.exec(plain)
  const text = pill ? plain.slice(0, pill.index).trim() : plain
  const separator = SEPARATOR_RE.exec(text)
  const isSplit = separator !== null && separator.index > 0
  const title = (isSplit ? text.slice(0, separator.index) : text).trim()
  const meta = isSplit ? text.slice(separator.index + separator[0].length).trim() : ''
  const tag = pill?.[1]?.trim()
  if (!title) return undefined
  return {
    title: title.slice(0, RECORD_TITLE_MAX),
    ...(meta && { meta: meta.slice(0, RECORD_META_MAX) }),
    ...(tag && { pill: tag }),
  }
}

/**
 * Code, names such as __init__, headings, tables, links, formulas, checklists and indented lines need the text's own
 * layout; the lines of a code block can also look like bullets.
 */
const STRUCTURE_RE =
  /`|__[a-z]+__|^\s*#{1,4}\s|\|.*\||\]\(|^\s*[-*•]\s.*https:\/\/|\$\$[^$\n]+\$\$|^\s*\$\$\s*$|\\[([]|^\s*[-*•]\s+\[[ x]\]\s|^(?: {2}|\t)\s*\S/im

const fitsRecord = ({ title, meta = '' }: RecordItem) =>
  title.length < RECORD_TITLE_MAX && meta.length < RECORD_META_MAX

/** Turns an answer that is one list of short items into its lead, a table of records, and what follows the list. */
export function loopAnswerCard(text: string, extras?: AnswerExtras): AnswerCard {
  const title = extras?.title?.trim().slice(0, TITLE_MAX)
  const plain = { answer: text.trim(), sections: extras?.sections ?? [], ...(title && { title }) }
  if (plain.sections.length > 0 || STRUCTURE_RE.test(text)) return plain

  const lines = plain.answer.split('\n')
  const records = lines.map((line) => recordOf(BULLET.exec(line)?.[1] ?? ''))
  const [start, end] = [records.findIndex(Boolean), records.findLastIndex(Boolean) + 1]
  const items = records.slice(start, end).filter((record) => record !== undefined)
  const isOneList = lines.slice(start, end).filter((line) => line.trim()).length === items.length
  // One table would merge two lists, such as pros and cons, cut a long item short, or leave out the end of a long list.
  if (!isOneList || items.length < 2 || items.length > RECORDS_MAX || !items.every(fitsRecord)) return plain

  const visual = { kind: 'records', title: '', items }
  const trailing = lines.slice(end).join('\n').trim()
  const sections = [{ text: '', visual }, ...(trailing ? [{ text: trailing }] : [])]
  return { ...plain, answer: lines.slice(0, start).join('\n').trim(), sections }
}
