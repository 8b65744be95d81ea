import { isCurrent, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'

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
