/*
 * Finds the time in an ask and turns it into a span of epoch milliseconds in local time.
 * takeTimeSpan first removes the best day phrase, then looks for a clock time in what is left, and
 * finally joins the two. Each day form yields a first day and a number of days, or null when the
 * phrase names no real date. The direction decides whether a date without a year or week is sought
 * ahead or back.
 */
import { valueOfNumberWords } from '../../speech/number-words.ts'
import { phrase } from '../../util/phrase-pattern.ts'

/** A time that an ask names, such as "tomorrow afternoon" or "this weekend". `to` is exclusive. */
export interface TimeSpan {
  from: number
  to: number
  /** Only a clock time was said ("at 3 pm"), and no end. */
  isMoment?: true
}

/** Which way a bare "Monday" or "March 5" points. */
export type TimeDirection = 'ahead' | 'back'

/**
 * The order matters: an index here is compared with Date.getDay(), where Sunday is 0.
 */
const WEEKDAYS = 'sunday monday tuesday wednesday thursday friday saturday'.split(' ')
/** "Sat" and "sun" are also everyday words, so that a short form needs a word before it: "on sat". */
const WEEKDAY = phrase`${WEEKDAYS}|(?<=\b(?:on|this|next|last) )(?:sun|mon|tues?|wed|thu(?:rs?)?|fri|sat)\b`
/**
 * The index is the month number that Date expects, and the first three letters of a spoken month
 * find it.
 */
const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ')
const MONTH = phrase`
  jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|
  nov(?:ember)?|dec(?:ember)?`
/**
 * Hours of the day, the end exclusive. An end of 12 is also how takeTimeSpan recognises a morning.
 */
const PART_HOURS: Record<string, [from: number, to: number]> = {
  morning: [0, 12],
  afternoon: [12, 18],
  evening: [17, 24],
  night: [18, 24],
}
const PART = phrase`(?: (?:in the |at )?(?<part>morning|afternoon|evening|night))?`
const COUNT = phrase`\d{1,2}|an?|one|two|three|four|five|six|seven|eight|nine|ten|few|couple(?: of)?`
const DAY_OF_MONTH = phrase`(?<day>\d{1,2})(?:st|nd|rd|th)?`
const YEAR = phrase`(?:,? (?<year>20\d\d))?`

type Said = Partial<Record<string, string>>
/**
 * The first day at local midnight, and how many days the span covers, so 1 means that day alone.
 */
type Days = [fromDay: Date, days: number]

/**
 * Counts in calendar days, so the result stays at midnight even when the clocks change in between.
 */
const addDays = (date: Date, days: number) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)
/**
 * Rounds because a clock change makes a day 23 or 25 hours long, which would leave a fraction.
 */
const daysBetween = (from: Date, to: Date) => Math.round((to.getTime() - from.getTime()) / 86_400_000)

/**
 * A missing count means one, as in "the next week", and a word without a known value also counts
 * as 1.
 */
function countOf(said = 'one'): number {
  if (said.startsWith('couple')) return 2
  if (said === 'few') return 3
  return Number(said) || (valueOfNumberWords([said]) ?? 1)
}

/** How many days the next day with this name lies ahead; today counts only where it may. */
function untilWeekday(name: string, today: Date, mayBeToday: boolean): number {
  const weekday = WEEKDAYS.findIndex((each) => each.startsWith(name.slice(0, 3).toLowerCase()))
  // Adding 7 keeps the remainder from going negative: on a Wednesday (3), Monday (1) gives (1 - 3
  // + 7) % 7 = 5.
  const days = (weekday - today.getDay() + 7) % 7
  return days === 0 && !mayBeToday ? 7 : days
}

/** Weeks begin on Monday. */
const sinceMonday = (date: Date) => (date.getDay() + 6) % 7

/**
 * The month may be -1 or 12, since Date rolls it into the neighbouring year. "Last month" in
 * January relies on this.
 */
function wholeMonth(year: number, month: number): Days {
  const first = new Date(year, month, 1)
  return [first, daysBetween(first, new Date(year, month + 1, 1))]
}

function monthDay({ day, month = '', year }: Said, today: Date, direction: TimeDirection): Days | null {
  const at = MONTHS.indexOf(month.slice(0, 3).toLowerCase())
  const inYear = (number: number) => new Date(number, at, Number(day))
  const date = inYear(year ? Number(year) : today.getFullYear())
  // Date rolls a day that the month lacks into another month, so February 30 would become a day in
  // March. Null discards the phrase instead.
  if (date.getMonth() !== at) return null
  if (year) return [date, 1]
  // Today itself is neither before nor after, so it keeps this year. On June 10, "March 5" is next
  // year when looking ahead and this year when looking back.
  if (direction === 'ahead' && date < today) return [inYear(today.getFullYear() + 1), 1]
  if (direction === 'back' && date > today) return [inYear(today.getFullYear() - 1), 1]
  return [date, 1]
}

/** Each row reads one way of naming days. A pattern's groups are given to its reader. */
const DAY_FORMS: [form: RegExp, read: (said: Said, today: Date, direction: TimeDirection) => Days | null][] =
  [
    [phrase`(?:the )?day after tomorrow${PART}`, (_said, today) => [addDays(today, 2), 1]],
    [phrase`(?:the )?day before yesterday${PART}`, (_said, today) => [addDays(today, -2), 1]],
    [phrase`(?:later |earlier )?today${PART}`, (_said, today) => [today, 1]],
    [phrase`(?:for )?(?:the )?rest of (?:the|my) day`, (_said, today) => [today, 1]],
    [phrase`tom+or+ow${PART}`, (_said, today) => [addDays(today, 1), 1]],
    [phrase`yesterday${PART}`, (_said, today) => [addDays(today, -1), 1]],
    [phrase`to(?<part>night)|this (?<part>morning|afternoon|evening)`, (_said, today) => [today, 1]],
    [phrase`last (?<part>night|evening)`, (_said, today) => [addDays(today, -1), 1]],
    [
      phrase`(?:(?<which>this|next|coming|last) )?(?<name>${WEEKDAY})${PART}(?<later> next week)?`,
      ({ which, name = '', later }, today, direction) => {
        // Goes to next Monday, then on to the weekday. On a Wednesday, "Friday next week" is 7 - 2
        // = 5 days to Monday plus (2 + 2) % 7 = 4, so 9 days ahead.
        if (later)
          return [
            addDays(
              today,
              7 - sinceMonday(today) + ((untilWeekday(name, today, true) + sinceMonday(today)) % 7),
            ),
            1,
          ]
        // Today's own name gives 0 - 7, a full week ago, so the past day is never today.
        if (which === 'last' || (!which && direction === 'back'))
          return [addDays(today, untilWeekday(name, today, true) - 7), 1]
        // "Next Tuesday" is the coming one, as in a reminder.
        return [addDays(today, untilWeekday(name, today, which === 'this')), 1]
      },
    ],
    [
      phrase`(?:(?<which>this|next|coming|last|the|my) )?weekend`,
      ({ which }, today, direction) => {
        const isNow = sinceMonday(today) >= 5
        // On a Sunday this is yesterday, which keeps both days in the same weekend.
        const saturday = addDays(today, 5 - sinceMonday(today))
        if (which === 'last' || (direction === 'back' && which !== 'this')) return [addDays(saturday, -7), 2]
        // Unlike "next Tuesday", this skips the coming one: on a Wednesday it starts 3 + 7 = 10
        // days ahead.
        if (which === 'next') return [addDays(saturday, 7), 2]
        // A weekend that has begun starts today, so on a Sunday only one day is left.
        return isNow ? [today, 7 - sinceMonday(today)] : [saturday, 2]
      },
    ],
    [
      phrase`(?<which>this|next|last|the coming|the rest of the|the rest of this) week`,
      ({ which }, today, direction) => {
        const monday = addDays(today, -sinceMonday(today))
        if (which === 'next') return [addDays(monday, 7), 7]
        if (which === 'last') return [addDays(monday, -7), 7]
        if (which === 'the coming') return [today, 7]
        // Looking ahead, the days already gone are left out: on a Wednesday, 7 - 2 = 5 days
        // remain, today included.
        return direction === 'back' ? [monday, 7] : [today, 7 - sinceMonday(today)]
      },
    ],
    [
      phrase`(?<which>this|next|last) month`,
      ({ which }, today, direction) => {
        const month = today.getMonth() + (which === 'next' ? 1 : which === 'last' ? -1 : 0)
        const [first, days] = wholeMonth(today.getFullYear(), month)
        if (which !== 'this' || direction === 'back') return [first, days]
        // On June 10, 30 - 9 = 21 days remain, today included.
        return [today, days - daysBetween(first, today)]
      },
    ],
    [
      phrase`(?<which>this|next|last) year`,
      ({ which }, today) => {
        const year = today.getFullYear() + (which === 'next' ? 1 : which === 'last' ? -1 : 0)
        const first = new Date(year, 0, 1)
        // The whole year in either direction, while "this month" starts today when looking ahead.
        return [first, daysBetween(first, new Date(year + 1, 0, 1))]
      },
    ],
    [
      phrase`(?:the |these )?(?<which>next|coming|last|past) (?:(?<count>${COUNT}) )?(?<unit>day|week|month)s?`,
      ({ which = '', count, unit }, today) => {
        const days = countOf(count) * (unit === 'day' ? 1 : unit === 'week' ? 7 : 30)
        // Both ways include today: "last 3 days" starts 2 days ago, and "next 3 days" ends 2 days
        // from now. A month counts as 30 days.
        return /last|past/.test(which) ? [addDays(today, 1 - days), days] : [today, days]
      },
    ],
    [
      phrase`in (?<count>${COUNT}) (?<unit>day|week)s?(?: time)?`,
      ({ count, unit }, today) => [addDays(today, countOf(count) * (unit === 'day' ? 1 : 7)), 1],
    ],
    [phrase`(?<month>${MONTH}) ${DAY_OF_MONTH}${YEAR}${PART}`, monthDay],
    [phrase`(?:the )?${DAY_OF_MONTH} (?:of )?(?<month>${MONTH})${YEAR}${PART}`, monthDay],
    [
      phrase`the (?<day>\d{1,2})(?:st|nd|rd|th)${PART}`,
      ({ day }, today, direction) => {
        const number = Number(day)
        // Moves by at most one month. On the 10th, "the 5th" is next month when looking ahead, and
        // "the 20th" is last month when looking back.
        const shift =
          direction === 'ahead' ? Number(number < today.getDate()) : -Number(number > today.getDate())
        const date = new Date(today.getFullYear(), today.getMonth() + shift, number)
        return date.getDate() === number ? [date, 1] : null
      },
    ],
    [
      phrase`(?:in|during|this|next|last) (?<month>${MONTH})(?: (?<year>20\d\d))?`,
      ({ month = '', year }, today, direction) => {
        const at = MONTHS.indexOf(month.slice(0, 3).toLowerCase())
        const isPast = at < today.getMonth()
        // The current month always stays in this year, whichever way the ask points. A spoken year
        // overrides the shift.
        const shift = direction === 'ahead' ? Number(isPast) : -Number(at > today.getMonth())
        return wholeMonth(year ? Number(year) : today.getFullYear() + shift, at)
      },
    ],
  ]

const CLOCK = phrase`\d{1,2}(?::\d\d)?(?: ?[ap]\.?m\b\.?| o'clock)?|noon|midday|midnight`
const CLOCK_FORMS = [
  phrase`(?:between|from) (?<from>${CLOCK}) (?:and|to|till|until) (?<to>${CLOCK})`,
  phrase`(?:after|from) (?<from>${CLOCK}|lunch|work)(?: on(?:wards)?)?`,
  phrase`(?:before|until|till|by) (?<to>${CLOCK}|lunch)`,
  phrase`(?:at|around) (?<at>${CLOCK})`,
  phrase`(?<at>\d{1,2}(?::\d\d)? ?[ap]\.?m\b\.?)`,
]
const BARE_HOUR = phrase`^[1-9]\d?(?::\d\d)?(?: o'clock)?$`
/** Hours without "am" or "pm": people seldom mean the night. */
const FIRST_MORNING_HOUR = 8
/** At noon, "at 8" is this evening, but "at 9" is tomorrow morning. */
const LAST_EVENING_HOUR = 8
/** In the evening, "at 9" may still be tonight when it is no further away. */
const SOON_MS = 2 * 3_600_000
/** "Where do I have to be at 3?" is also asked by someone who is late. */
const LATE_MS = 15 * 60_000

/** Returns minutes since midnight. */
function minutesOf(said: string): number | null {
  const text = said.toLowerCase()
  if (/noon|midday|lunch/.test(text)) return 12 * 60
  // The end of the day, not its start, so "until midnight" closes the day it belongs to.
  if (text === 'midnight') return 24 * 60
  if (text === 'work') return 17 * 60
  const [, hours, minutes = '0', half] =
    /^(\d{1,2})(?::(\d\d))?(?: ?([ap])\.?m\.?| o'?clock)?$/.exec(text) ?? []
  const hour = Number(hours)
  // Written as a negation so that NaN, from text that didn't match, is turned down too. "13 pm"
  // and "0 am" also give null.
  if (!(hour <= 23) || Number(minutes) > 59 || (half && (hour > 12 || hour === 0))) return null
  // The remainder makes "12 am" 0 and "12 pm" 720 minutes.
  if (half) return ((hour % 12) + (half === 'p' ? 12 : 0)) * 60 + Number(minutes)
  // A bare 1 to 7 is taken as afternoon: "3:30" gives 15 * 60 + 30 = 930, while "8" stays at 480.
  return (hour >= 1 && hour < FIRST_MORNING_HOUR ? hour + 12 : hour) * 60 + Number(minutes)
}

/**
 * The place covers the preposition too, so that removing it leaves no stray "on".
 */
interface Found {
  at: number
  length: number
  groups: Said
}

const BEFORE = /(?<=^|[\s,])(?:(?:on|for|during|over|at|from|in) )?(?:the )?/

/** Finds the longest place where the form stands, with a preposition before it. */
function findForm(text: string, form: RegExp): Found | null {
  // The group around the form keeps its alternatives together, so the edges apply to each.
  // Allowing 's at the end lets "today's meetings" name a day.
  const match = new RegExp(`${BEFORE.source}(?:${form.source})(?=$|[\\s,?!.]|'s)`, 'i').exec(text)
  return match && { at: match.index, length: match[0].length, groups: match.groups ?? {} }
}

const without = (text: string, { at, length }: Found) =>
  `${text.slice(0, at)} ${text.slice(at + length)}`.replace(/\s+/g, ' ').trim()

/**
 * Lets Date carry the minutes over: 1440 becomes the next midnight, and clock times hold on days
 * when the clocks change.
 */
const at = (day: Date, minutes: number) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes).getTime()

/**
 * The longest phrase wins, so "day after tomorrow" beats "tomorrow". Ties go to the earlier row
 * because the sort is stable, which makes "next week" Monday to Sunday rather than seven days from
 * today.
 */
function takeDays(text: string, today: Date, direction: TimeDirection) {
  const [best] = DAY_FORMS.flatMap(([form, read]) => {
    const found = findForm(text, form)
    const days = found && read(found.groups, today, direction)
    return found && days ? [{ found, days }] : []
  }).toSorted((one, other) => other.found.length - one.found.length)
  return best
}

/**
 * Here the first readable form wins, not the longest. The ranges must come first, or "from 2 to 4"
 * would be read as a start alone.
 */
function takeClock(text: string) {
  for (const form of CLOCK_FORMS) {
    const found = findForm(text, form)
    if (!found) continue
    const { from, to, at: moment } = found.groups
    const [start, end] = [from ?? moment, to].map((said) => (said ? minutesOf(said) : undefined))
    // Null is a time that can't be read, so the next form is tried; undefined is a side that
    // wasn't said.
    if (start === null || end === null) continue
    // Only a lone moment or a start without an end may shift to the evening. "From 8 to 10" and
    // "before 8" may not.
    const mayBeLate = BARE_HOUR.test(moment ?? (to ? '' : (from ?? '')))
    return { found, start, end, isMoment: moment !== undefined, mayBeLate }
  }
  return undefined
}

/** Takes the time out of an ask. The rest holds what else the ask says. */
export function takeTimeSpan(
  text: string,
  now: number,
  direction: TimeDirection = 'ahead',
): { rest: string; span?: TimeSpan } {
  const date = new Date(now)
  const today = new Date(date.getFullYear(), date.getMonth(), date.getDate())
  const named = takeDays(text, today, direction)
  // The days must go first, or the "from 5" in "from 5 March" would be read as five o'clock.
  const afterDays = named ? without(text, named.found) : text
  const clock = takeClock(afterDays)
  const rest = clock ? without(afterDays, clock.found) : afterDays
  if (!named && !clock) return { rest }

  const [first, days] = named?.days ?? [today, 1]
  const [fromHour, toHour] = PART_HOURS[named?.found.groups.part?.toLowerCase() ?? ''] ?? [0, 24]
  const last = addDays(first, days - 1)
  const isMorning = toHour === 12
  // At noon, "today at 8" is still to come.
  const isTonight = (minutes: number) => {
    const isPast = first.getTime() === today.getTime() && at(first, minutes) < now
    if (direction === 'back' || !clock?.mayBeLate || !isPast) return false
    // At 19:30, "at 9" has passed, but 21:00 is 90 minutes away, under SOON_MS, so it means
    // tonight. With a named day or an open start, having passed is enough.
    const wait = at(first, minutes + 12 * 60) - now
    if (named || !clock.isMoment) return true
    return wait > -LATE_MS && (wait < SOON_MS || minutes < (LAST_EVENING_HOUR + 1) * 60)
  }
  const inPart = (minutes: number) => {
    // Undoes the afternoon guess of minutesOf: "tomorrow morning at 7" arrives as 19:00 and
    // becomes 7:00. Times from 12:00 to 12:59 stay.
    if (isMorning) return minutes >= 13 * 60 ? minutes - 12 * 60 : minutes
    return minutes < 12 * 60 && (fromHour >= 17 || isTonight(minutes)) ? minutes + 12 * 60 : minutes
  }
  const from = at(first, clock?.start === undefined ? fromHour * 60 : inPart(clock.start))
  const nextDay = (time: number) => new Date(time).setDate(new Date(time).getDate() + 1)
  // A clock time without a day moves to tomorrow once it is over. At 15:10, "at 3" still means
  // today, as its end counts as 15:15; at 16:00 it is tomorrow.
  const ahead = (span: TimeSpan, end: number) =>
    named || direction === 'back' || end > now
      ? span
      : { ...span, from: nextDay(span.from), to: nextDay(span.to) }
  if (clock?.isMoment)
    return { rest, span: ahead({ from, to: from + 60_000, isMoment: true }, from + LATE_MS) }
  // "In the morning from 11 to 1" ends after noon.
  const end = clock?.end === undefined ? toHour * 60 : clock.end
  // The end lies on the last day, and is shifted only if it then still follows the start. For
  // "morning from 11 to 1", 1:00 would precede 11:00, so 13:00 is kept.
  const to = at(last, at(last, inPart(end)) > from ? inPart(end) : end)
  // An end at or before the start gives no span, yet the phrase is still gone from the rest.
  return to > from ? { rest, span: ahead({ from, to }, to) } : { rest }
}
