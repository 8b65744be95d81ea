import { NUMBER_WORD_VALUES } from '../../speech/number-words.ts'
import { phrase } from '../../util/phrase-pattern.ts'

export interface WhenParts {
  /** Such as "on friday", "tomorrow evening", "tonight" or "in the morning". */
  day?: string
  /** Such as "at 5", "5:30pm", "half past nine", "9 in the morning" or "noon". */
  clock?: string
}

const WEEKDAYS = 'sunday monday tuesday wednesday thursday friday saturday'.split(' ')

const PART_OF_DAY = phrase`morning|afternoon|evening|night`
/** It has no groups, so that other patterns can include it. */
export const DAY = phrase`
  today|tonight|(?:this|in the) (?:morning|afternoon|evening)|(?:tomorrow|(?:on |next |this )?${WEEKDAYS})(?: (?:in the )?${PART_OF_DAY})?`
const OF_DAY = phrase`in the (?:morning|afternoon|evening)|at night`
const HOUR_WORD = phrase`one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve`
const FROM_HOUR = phrase`half past|(?:(?:a )?quarter|(?:5|10|20|five|ten|twenty)(?: minutes)?) (?:past|after|to)`
/** An hour in words needs "at" or "half past" before it, because "buy two tomorrow" names no time. */
const TIME = phrase`
  ${FROM_HOUR} (?:\d{1,2}|${HOUR_WORD})|(?<=at )${HOUR_WORD}(?: (?:fifteen|thirty))?|\d{1,2}(?:[:.]\d\d)?`
const AFTER_TIME = phrase`(?:\s?(?:[ap]m|[ap]\.m\.?|o'clock))?(?: ${OF_DAY})?`
export const CLOCK = phrase`(?:at )?(?:noon|midnight|${TIME}${AFTER_TIME})`
/** A time whose "at" was said earlier in the sentence, if at all. */
export const HOUR = phrase`
  noon|midnight|(?:${FROM_HOUR} )?(?:${HOUR_WORD}(?: (?:fifteen|thirty))?|\d{1,2}(?:[:.]\d\d)?)${AFTER_TIME}`

/** A day, a time or both. It has no groups, so that other patterns can include it. */
export const WHEN = phrase`${DAY}(?: ${CLOCK})?|${CLOCK}(?: ${DAY})?`

const DAY_FIRST_RE = phrase`^(${DAY})(?: (${CLOCK}))?$`
const CLOCK_FIRST_RE = phrase`^(${CLOCK})(?: (${DAY}))?$`
const CLOCK_OF_DAY_RE = phrase` (${OF_DAY})$`

/** A bare number is no time: "5" gives null, while "at 5", "5pm" and "5 tomorrow" are times. */
export function splitWhen(text: string): WhenParts | null {
  const said = text.toLowerCase().trim()
  const dayFirst = DAY_FIRST_RE.exec(said)
  if (dayFirst) return { day: dayFirst[1], clock: dayFirst[2] }
  const [, clock, day] = CLOCK_FIRST_RE.exec(said) ?? []
  return clock && (day || /^at |[ap]\.?m|clock|:|past|quarter|minutes| (?:in|at) /.test(clock))
    ? { day, clock }
    : null
}

interface Time {
  /** Counted from the start of the day that was said, so that 24 is the midnight that ends it. */
  hour: number
  minute: number
  /** "Am", "pm" or "in the morning" was said. */
  explicit?: boolean
}

/** Up to this hour, a time "at night" lies after midnight. */
const LAST_NIGHT_HOUR = 4

/** "Half past nine" becomes "9:30". */
function inDigits(clock: string): string {
  const said = clock
    .replace(/[a-z]+/g, (word) => String(NUMBER_WORD_VALUES.get(word) ?? word))
    .replace(/(?<=\d)\.(?=\d)/, ':')
  const [, part = '', side, hour, rest] =
    /^(?:a )?(half|quarter|\d+)(?: minutes)? (past|after|to) (\d+)(.*)$/.exec(said) ?? []
  if (!side) return said.replace(/^(\d+) (?=\d)/, '$1:')
  const minutes = part === 'half' ? 30 : part === 'quarter' ? 15 : Number(part)
  if (side === 'to') return `${Number(hour) - 1 || 12}:${60 - minutes}${rest}`
  return `${hour}:${String(minutes).padStart(2, '0')}${rest}`
}

/** `clock` is the time in words and `day` what was said of the day; both in lower case. */
export function readClock(clock: string, day: string): Time | null {
  const [, partOfDay] = CLOCK_OF_DAY_RE.exec(clock) ?? []
  if (partOfDay) {
    const time = readClock(clock.replace(CLOCK_OF_DAY_RE, ''), `${day} ${partOfDay}`)
    return time && { ...time, explicit: true }
  }
  const said = inDigits(clock.replace(/^at /, ''))
  const atNight = /night|evening/.test(day)
  if (said === 'noon') return { hour: 12, minute: 0 }
  if (said === 'midnight') return { hour: atNight || day === '' || day === 'today' ? 24 : 0, minute: 0 }

  const [, hours, minutes = '0', meridiem] =
    /^(\d{1,2})(?::(\d\d))?\s?(?:([ap])\.?m\.?|o'?clock)?$/.exec(said) ?? []
  const [hour, minute] = [Number(hours), Number(minutes)]
  if (!(hour <= 23) || minute > 59 || (meridiem && (hour > 12 || hour === 0))) return null
  const afterMidnight = hour <= 12 && hour % 12 <= (day.includes('night') ? LAST_NIGHT_HOUR : 0)
  if (atNight && afterMidnight && meridiem !== 'p') return { hour: 24 + (hour % 12), minute }
  if (meridiem) return { hour: (hour % 12) + (meridiem === 'p' ? 12 : 0), minute, explicit: true }
  if (atNight || day.includes('afternoon')) return { hour: hour < 12 ? hour + 12 : hour, minute }
  // Only a 24-hour clock is written with a leading zero.
  if (hours!.startsWith('0')) return { hour, minute, explicit: true }
  if (hour === 12 && day.endsWith('in the morning')) return { hour: 0, minute }
  const isLate = !day.includes('morning') && hour >= 1 && hour <= 6
  return { hour: isLate ? hour + 12 : hour, minute }
}

function usualTime(day: string): Time | null {
  if (!day) return null
  return { hour: day.includes('afternoon') ? 15 : /night|evening/.test(day) ? 19 : 9, minute: 0 }
}

function daysAhead(day: string, today: number): number {
  if (day.startsWith('tomorrow')) return 1
  const weekday = WEEKDAYS.findIndex((name) => day.includes(name))
  return weekday < 0 ? 0 : ((weekday - today + 6) % 7) + 1
}

/** Returns the due time in the local time zone, or null when it is no time or has passed on the day that was said. */
export function resolveWhen({ day = '', clock }: WhenParts, now: number): number | null {
  const time = clock ? readClock(clock, day) : usualTime(day)
  if (!time) return null
  const today = new Date(now)
  const date = today.getDate() + daysAhead(day, today.getDay())
  // Hours are added on the calendar, not in milliseconds, since a day on which the clocks change is not 24 hours long.
  const laterBy = (hours: number) =>
    new Date(today.getFullYear(), today.getMonth(), date, time.hour + hours, time.minute).getTime()
  const withoutDay = !time.explicit && time.hour > 0 && time.hour < 12 ? [0, 12, 24] : [-24, 0, 24]
  // After midnight, "tonight at 1" is still to come in the same night.
  const sameNight = time.hour > 24 && date === today.getDate() ? [-24, 0] : [0]
  const shifts = day.startsWith('in the ') ? [0, 24] : day ? sameNight : withoutDay
  return shifts.map(laterBy).find((due) => due > now) ?? null
}
