const MONTHS = 'january february march april may june july august september october november december'.split(
  ' ',
)
const ISO_DAY = /\b(20\d\d)-(\d\d)-(\d\d)\b/
const NAMED_DAY = new RegExp(
  `\\b(${MONTHS.join('|')})\\s+(\\d{1,2})(?:st|nd|rd|th)?\\b(?:,?\\s+(20\\d\\d)\\b)?`,
  'i',
)
/** "5th of March" */
const DAY_FIRST = new RegExp(`\\b(\\d{1,2})(?:st|nd|rd|th)?(?: of)? (${MONTHS.join('|')})\\b`, 'i')
const NEAR_DAY = /\b(?:today|day before yesterday|yesterday)\b/i
const DAYS_AGO = new Map([
  ['today', 0],
  ['yesterday', 1],
  ['day before yesterday', 2],
])
const WEEKDAYS = 'sunday monday tuesday wednesday thursday friday saturday'.split(' ')
const WEEKDAY = new RegExp(`\\b(?:${WEEKDAYS.join('|')})\\b`, 'i')

/** A day from its first moment to that of the next one, in local time. */
export interface Day {
  start: Date
  end: Date
  /** It goes on until now. */
  isSince?: true
}

const dayAt = (year: number, month: number, day: number): Day => ({
  start: new Date(year, month, day),
  end: new Date(year, month, day + 1),
})

/** The day that an ask names, or the time since then. Null without one, and for a day that does not exist. */
export function requestedDay(ask: string, now: number): Day | null {
  const day = namedDay(ask, now)
  return day && /\bsince\b/i.test(ask) ? { ...day, end: new Date(now), isSince: true } : day
}

/** How many days ago "yesterday" or the last "Monday" was. */
function daysAgoIn(ask: string, today: Date): number | undefined {
  const near = NEAR_DAY.exec(ask)?.[0].toLowerCase()
  if (near) return DAYS_AGO.get(near)
  const weekday = WEEKDAYS.indexOf(WEEKDAY.exec(ask)?.[0].toLowerCase() ?? '')
  return weekday < 0 ? undefined : (today.getDay() - weekday + 7) % 7 || 7
}

function namedDay(ask: string, now: number): Day | null {
  const today = new Date(now)
  const iso = ISO_DAY.exec(ask)
  const named = iso ? null : (NAMED_DAY.exec(ask) ?? NAMED_DAY.exec(ask.replace(DAY_FIRST, '$2 $1')))
  if (!iso && !named) {
    const daysAgo = daysAgoIn(ask, today)
    return daysAgo === undefined
      ? null
      : dayAt(today.getFullYear(), today.getMonth(), today.getDate() - daysAgo)
  }
  const [year, month, day] = iso
    ? [Number(iso[1]), Number(iso[2]) - 1, Number(iso[3])]
    : [Number(named![3] ?? today.getFullYear()), MONTHS.indexOf(named![1]!.toLowerCase()), Number(named![2])]
  const found = dayAt(year, month, day)
  const { start } = found
  const exists = start.getFullYear() === year && start.getMonth() === month && start.getDate() === day
  if (!exists) return null
  // In January, "since December 20" means last year's.
  return named && !named[3] && start.getTime() > now ? dayAt(year - 1, month, day) : found
}
