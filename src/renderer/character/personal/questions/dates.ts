import { isCurrent, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
)
const WORDED_RE = new RegExp(
  `\\b(${MONTHS.join('|')}) (\\d{1,2})(?:st|nd|rd|th)?\\b(?:,? (20\\d\\d)\\b)?`,
  'i',
)
const NUMERIC_RE = /\b(20\d\d)-(\d\d)-(\d\d)\b/

export interface RequestedDate {
  /** January is 0. */
  month: number
  day: number
  year?: number
  /** The words that named the date. */
  mention: string
}

export function requestedDate(text: string): RequestedDate | undefined {
  const [worded, name = '', day, year] = WORDED_RE.exec(text) ?? []
  if (worded)
    return {
      month: MONTHS.indexOf(name.toLowerCase()),
      day: Number(day),
      year: Number(year) || undefined,
      mention: worded,
    }
  const parts = NUMERIC_RE.exec(text)
  if (!parts) return undefined
  return { month: Number(parts[2]) - 1, day: Number(parts[3]), year: Number(parts[1]), mention: parts[0] }
}

const SAVED_ON_RE = phrase`\bwhat did (?:we|i) (?:save|store|remember)\b.*\b(yesterday|today)\b`

/** For "what did I save yesterday", the word that names the day and the test for what was saved on it. */
export function savedOn(ask: string): { mention: string; matches(item: MemoryItem): boolean } | undefined {
  const mention = SAVED_ON_RE.exec(ask)?.[1]
  if (!mention) return undefined
  const day = new Date()
  if (/yesterday/i.test(mention)) day.setDate(day.getDate() - 1)
  return { mention, matches: ({ createdAt }) => new Date(createdAt).toDateString() === day.toDateString() }
}

export const endOfDay = ({ year = new Date().getFullYear(), month, day }: RequestedDate): number =>
  new Date(year, month, day, 23, 59, 59, 999).getTime()

/** An event matches the day on which it happened, and a statement every day on which it was true. */
export function matchesDate(item: MemoryItem, date: RequestedDate): boolean {
  const named = requestedDate(item.text)
  if (!named && isStatement(item)) return item.createdAt <= endOfDay(date) && isCurrent(item, endOfDay(date))
  const made = new Date(item.createdAt)
  const { month = made.getMonth(), day = made.getDate(), year = made.getFullYear() } = named ?? {}
  return month === date.month && day === date.day && year === (date.year ?? year)
}
