/*
 * Puts times, days, spans and lengths into the words of an answer, in local time. Days are told
 * relative to `now`, which the caller passes in, and the ends of spans are exclusive. The other
 * wordings build on dayText; its leading "on" is checked or stripped elsewhere, so changing it
 * affects them too.
 */
import type { TimeSpan } from '../../../../shared/asks/local-sources/time-span.ts'
import { clockTime, DAY_NAMES } from '../../../../shared/daily/job-wording.ts'
import { calendarDays } from '../../../../shared/util/calendar-days.ts'

const DAY_MS = 24 * 3_600_000

/** "9 AM", "9:30 AM" */
export function timeText(at: number): string {
  const date = new Date(at)
  return clockTime(date.getHours(), date.getMinutes()).replace(':00', '')
}

const monthDay = (at: number) => new Date(at).toLocaleDateString('en-US', { month: 'long', day: 'numeric' })

/** "today", "tomorrow", "on Thursday, December 31" */
export function dayText(at: number, now: number): string {
  const days = calendarDays(now, at)
  const near = new Map([
    [-1, 'yesterday'],
    [0, 'today'],
    [1, 'tomorrow'],
  ]).get(days)
  return near ?? `on ${DAY_NAMES[new Date(at).getDay()]}, ${monthDay(at)}`
}

/** "today", "Thursday, December 31" */
export const bareDayText = (at: number, now: number) => dayText(at, now).replace(/^on /, '')

/** The days of an event that lasts whole days: "tomorrow", "from tomorrow to Sunday, January 3" */
export const daysText = (start: number, end: number, now: number) =>
  calendarDays(start, end - 1) === 0
    ? dayText(start, now)
    : `from ${bareDayText(start, now)} to ${bareDayText(end - 1, now)}`

/** "tomorrow at 9 AM", "on Thursday, December 31, at 9 AM" */
export function whenText(at: number, now: number): string {
  const day = dayText(at, now)
  return `${day}${day.startsWith('on ') ? ',' : ''} at ${timeText(at)}`
}

function partOfDay({ from, to }: TimeSpan): string {
  // Midnight at the end reads as hour 0, so 17:00 to midnight is the evening. Only hours are
  // compared, and the caller has made sure that the span lies within one day.
  const [start, end] = [new Date(from).getHours(), new Date(to).getHours()]
  if (start === 0 && end === 12) return 'morning'
  if (start === 12 && end === 18) return 'afternoon'
  return start >= 17 && end === 0 ? 'evening' : ''
}

/** Says which time an answer is about, so that the user sees how "next Thursday" was understood. */
export function spanText(span: TimeSpan, now: number): string {
  const { from, to, isMoment } = span
  const last = to - 1
  const days = calendarDays(from, last) + 1
  if (days === 1) {
    const day = dayText(from, now)
    if (isMoment) return whenText(from, now)
    const part = partOfDay(span)
    if (part && day === 'today') return `this ${part}`
    if (part) return day.startsWith('on ') ? `${day}, in the ${part}` : `${day} ${part}`
    // A day on which the clocks go forward has only 23 hours, so anything over 22 hours from
    // midnight counts as whole.
    const isWhole = new Date(from).getHours() === 0 && to - from > DAY_MS - 2 * 3_600_000
    return isWhole ? day : `${day} from ${timeText(from)} to ${timeText(to)}`
  }
  const isWeekend = days === 2 && new Date(from).getDay() === 6
  const away = calendarDays(now, from)
  // On a Sunday the coming Saturday is six days away, yet the current weekend is not over, hence
  // "next".
  if (isWeekend && away >= 0 && away < 7)
    return new Date(now).getDay() === 0 ? 'next weekend' : 'this weekend'
  const untilSunday = new Date(last).getDay() === 0
  // From Wednesday, a span of today to Sunday is "this week". Seven days that end on a Sunday and
  // begin one to seven days ahead are "next week"; other spans get their dates.
  if (untilSunday && away === 0 && days <= 7) return 'this week'
  if (untilSunday && days === 7 && away > 0 && away <= 7) return 'next week'
  return `from ${monthDay(from)} to ${monthDay(last)}`
}

/** "45 min", "1 hr 30 min" */
export function lengthText(ms: number): string {
  const minutes = Math.round(ms / 60_000)
  const parts = [
    [Math.floor(minutes / 60), 'hr'],
    [minutes % 60, 'min'],
  ] as const
  // Parts that are zero are left out: 60 minutes give "1 hr", and less than half a minute gives an
  // empty text.
  return parts.flatMap(([count, unit]) => (count > 0 ? `${count} ${unit}` : [])).join(' ')
}
