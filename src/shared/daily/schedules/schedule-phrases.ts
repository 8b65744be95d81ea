import { numberOf, parseDuration } from '../../asks/times/duration.ts'
import { readClock, resolveWhen, type WhenParts } from '../../asks/times/when.ts'
import { DAY_NAMES, type JobSchedule } from '../job-wording.ts'
import { MIN_INTERVAL_MINUTES } from './next-run.ts'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const MAX_INTERVAL_MINUTES = 7 * 24 * 60
const MIN_ONCE_DELAY_MS = 10_000
const MAX_ONCE_DELAY_MS = 7 * DAY_MS

const PART_HOURS = new Map([
  ['morning', 8],
  ['afternoon', 13],
  ['evening', 18],
  ['night', 21],
])
const DEFAULT_TIME = { hour: 9, minute: 0 }

interface ClockTime {
  hour: number
  minute: number
  /** "Friday night at 1" lies on Saturday. */
  isNextDay?: boolean
}

/** "p m" and "o clock" come from speech, and so does "nine forty five". */
const spelledOut = (text: string): string =>
  text
    .replace(/\b([ap])\.? m\b\.?/, '$1m')
    .replace(/\bo clock\b/, "o'clock")
    .replace(
      /\b(?:twenty|thirty|forty|fifty)[ -](?:one|two|three|four|five|six|seven|eight|nine)\b/,
      (words) => String(numberOf(words)),
    )

/**
 * Reads a time of day such as "9:30pm", "nine thirty" or "half past 7". `part` is a part of the day that was said before it,
 * and gives the time when there is no text.
 */
export function parseTime(text: string | undefined, part = ''): ClockTime | null {
  if (text === undefined) {
    const hour = PART_HOURS.get(part)
    return hour === undefined ? null : { hour, minute: 0 }
  }
  const said = spelledOut(text.replace(/^(?:around|about|exactly) /, ''))
  if (said === 'midnight') return { hour: 0, minute: 0, ...(part && { isNextDay: true }) }
  const [, clock = '', tonight = ''] = /^(.*?)( tonight)?$/.exec(said)!
  if (/^at\b/.test(clock)) return null
  const time = readClock(clock, tonight.trim() || part)
  return time && { hour: time.hour % 24, minute: time.minute, ...(time.hour >= 24 && { isNextDay: true }) }
}

/** Short forms that people write; "sat" and "sun" count only beside "every" or another day. */
const SHORT_DAYS = ['sun', 'mon', 'tue tues', 'wed weds', 'thu thur thurs', 'fri', 'sat'].map((forms) =>
  forms.split(' '),
)
const FILL_WORDS = new Set(['every', 'each', 'on', 'the', 'all', 'single', 'and', '&', 'in'])
const GROUPS = new Map([
  ['weekday', [1, 2, 3, 4, 5]],
  ['workday', [1, 2, 3, 4, 5]],
  ['weekend', [0, 6]],
])
const TWO_WORDS_RE = /\b(?:week|work|working|business) days?\b/g
const RANGE_RE = /\b(?:from )?([a-z]+)(?: ?- ?| to | through )([a-z]+)\b/
/** Without one of these words, a day is a single one. */
const REPEATS_RE =
  /\b(?:every|each|daily|nightly|weekly|(?:week|work|sun|mon|tues|wednes|thurs|fri|satur)days|weekends|mornings|afternoons|evenings|nights)\b/

const weekdayOf = (word: string): number =>
  DAY_NAMES.findIndex(
    (name, at) => name.toLowerCase() === word.replace(/s$/, '') || SHORT_DAYS[at]!.includes(word),
  )

const allDaysFrom = (first: number, last: number): number[] =>
  Array.from({ length: ((last - first + 7) % 7) + 1 }, (_, at) => (first + at) % 7)

interface SaidDays {
  /** Empty for every day. */
  days: number[]
  part?: string
}

/** Returns null when a word is neither a day nor a part of one, as in "every month" and "every other Friday". */
function readDays(head: string): SaidDays | null {
  let text = head.replace(TWO_WORDS_RE, 'weekdays')
  const days = new Set<number>()
  const [range, from = '', to = ''] = RANGE_RE.exec(text) ?? []
  const isRange = range !== undefined && weekdayOf(from) >= 0 && weekdayOf(to) >= 0
  if (isRange) {
    for (const day of allDaysFrom(weekdayOf(from), weekdayOf(to))) days.add(day)
    text = text.replace(range, ' ')
  } else if (!REPEATS_RE.test(text)) return null

  let part: string | undefined
  let isDaily = false
  let isWeekly = false
  for (const word of text.split(/[\s,]+/)) {
    const singular = word.replace(/s$/, '')
    const group = GROUPS.get(singular)
    const weekday = weekdayOf(word)
    if (group) for (const day of group) days.add(day)
    else if (weekday >= 0) days.add(weekday)
    else if (PART_HOURS.has(singular)) {
      // "Every morning and evening" is no single time.
      if (part) return null
      part = singular
    } else if (word === 'nightly') part = 'night'
    else if (singular === 'day' || word === 'daily') isDaily = true
    else if (word === 'weekly' || word === 'week') isWeekly = true
    else if (word && !FILL_WORDS.has(word)) return null
  }
  // Neither "every" alone nor "every week" names a day to run on.
  if (days.size === 0 && (isWeekly || !(isDaily || part))) return null
  return { days: [...days], part }
}

/** "Every half hour" and "every 90 minutes", in minutes; null for anything else, and for a period that is not kept. */
function readInterval(head: string): number | null {
  const period = head === 'hourly' ? 'hour' : /^(?:every|each) (.+)$/.exec(head)?.[1]
  if (!period || /\b(?:seconds?|secs?|days?|weeks?)\b/.test(period)) return null
  const ms = parseDuration(period) ?? parseDuration(`1 ${period}`)
  const minutes = (ms ?? 0) / MINUTE_MS
  return Number.isInteger(minutes) && minutes >= MIN_INTERVAL_MINUTES && minutes <= MAX_INTERVAL_MINUTES
    ? minutes
    : null
}

const TIME_FIRST_RE = /^(?:at )?(.+?) ((?:every|each|on weekdays|on weekends|daily|weekdays)\b.*)$/
const AT_RE = /^(.*?),? (?:at|around|by) (.*)$/
const BARE_TIME_RE = /^(.*?) (\d{1,2}(?:[:.]\d\d)? ?(?:[ap]\.? ?m\.?)|\d{1,2}:\d\d)$/

const HOURS_RE = /(?<=\b(?:at|around|by) )(\d{1,2})(?:[:.](\d\d))? ?(?:h|uhr)(?: ?(\d\d))?\b/
const FOUR_DIGITS_RE = /(?<=\b(?:at|around|by) )(\d\d)(\d\d)(?: hours)?\b/

/** Writes "17h30", "8 Uhr" and "0900" as "17:30", "08:00" and "09:00". Expects lower case. */
export const withColonTimes = (text: string): string =>
  text
    .replace(
      HOURS_RE,
      (_, hour: string, minute, last) => `${hour.padStart(2, '0')}:${minute ?? last ?? '00'}`,
    )
    .replace(FOUR_DIGITS_RE, '$1:$2')

/** Reads a phrase such as "every weekday at 9" or "hourly". Returns null for a period that is not kept, such as a month. */
export function parseSchedule(phrase: string): JobSchedule | null {
  const text = withColonTimes(phrase.toLowerCase().replace(/\s+/g, ' ').trim())
  const everyMinutes = readInterval(text)
  if (everyMinutes !== null) return { kind: 'interval', everyMinutes }

  const [, head = text, timeText] = AT_RE.exec(text) ?? BARE_TIME_RE.exec(text) ?? []
  const said = readDays(head)
  if (!said) {
    const [, time, rest] = TIME_FIRST_RE.exec(text) ?? []
    return rest && !/\b(?:at|around|by) /.test(rest) && !/^(?:every|each)\b/.test(time!)
      ? parseSchedule(`${rest} at ${time}`)
      : null
  }
  const { days, part } = said
  const time = timeText === undefined && !part ? DEFAULT_TIME : parseTime(timeText, part)
  if (!time) return null
  const { hour, minute, isNextDay } = time as ClockTime
  const run = isNextDay && part ? days.map((day) => (day + 1) % 7) : days
  return {
    kind: 'daily',
    hour,
    minute,
    ...(run.length > 0 && { days: run.sort((one, other) => one - other) }),
  }
}

const withinReach = (delayMs: number): boolean => delayMs >= MIN_ONCE_DELAY_MS && delayMs <= MAX_ONCE_DELAY_MS

/** Reads what follows "in", such as "half an hour". */
export function parseOnceDelayMs(phrase: string): number | null {
  const delayMs = parseDuration(phrase.replace(/\s+/g, ' '))
  return delayMs !== null && withinReach(delayMs) ? delayMs : null
}

/** Returns the moment of a single run. Without a day, a time that has passed today means tomorrow. */
export function parseOnceClockAt({ day, clock }: WhenParts, now: number): number | null {
  if (!clock) return null
  let at: number | null = null
  if (day) at = resolveWhen({ day, clock }, now)
  else {
    const time = parseTime(clock.replace(/^at /, ''))
    if (!time) return null
    const today = new Date(now)
    const onDay = (ahead: number) =>
      new Date(
        today.getFullYear(),
        today.getMonth(),
        today.getDate() + ahead,
        time.hour,
        time.minute,
      ).getTime()
    at = onDay(0) > now ? onDay(0) : onDay(1)
  }
  return at !== null && withinReach(at - now) ? at : null
}
