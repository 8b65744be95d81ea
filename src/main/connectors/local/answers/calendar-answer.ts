/*
 * Answers a calendar ask with one sentence and, where events are told, an embed of them.
 * answerFromCalendar wraps the read function to notice cut replies, then answerFrom picks the path
 * by `want`: find, free, next/first/last, list, or a plain count. Apart from find, which searches
 * by words, the paths fetch a span through eventsIn, and spans are half-open: `to` is the first
 * millisecond outside. The lazy isKept callback costs another read, so it is awaited only once a
 * path has found nothing to tell. The code counts on events arriving in order of start.
 */
import { type CalendarAsk, isAnyEvent } from '../../../../shared/asks/local-sources/calendar-ask.ts'
import type { TimeSpan } from '../../../../shared/asks/local-sources/time-span.ts'
import { matcherOf, wordsOf } from '../../../../shared/ranking/words.ts'
import { calendarDays } from '../../../../shared/util/calendar-days.ts'
import { type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../../shared/util/present.ts'
import { withoutAccents } from '../../../../shared/util/without-accents.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { type LocalEvent, parseEventRows } from '../calendar/event-rows.ts'
import type { LocalAnswer, SourceReads } from './answer.ts'
import { calendarEmbed } from './calendar-embed.ts'
import { bareDayText, daysText, dayText, spanText, timeText, whenText } from './time-words.ts'

const EVENING_HOUR = 17
const DAY_MS = 24 * 3_600_000
/**
 * The sentence for an empty "next" ask says "in the next two weeks" in fixed words, so it has to
 * change along with this number.
 */
const COMING_DAYS = 14
const FIND_DAYS = 366
/** A calendar without an appointment this far around today is none that the user keeps. */
const KEPT_DAYS = 14
const MAX_EVENTS = 200
const MAX_NAMED = 4
const MAX_NAMED_OF_DAYS = 2
const MAX_DAYS_NAMED = 5
/** "Am I free at 3?" asks for this long. */
const MOMENT_MS = 30 * 60_000
const SHORTEST_GAP_MS = 30 * 60_000
/** The hours that "when am I free tomorrow?" is about. "Tonight" goes on for longer. */
const WAKING_HOURS = { from: 8, to: 20, evening: 23 }

/**
 * The two weeks named here are KEPT_DAYS in words; change both together.
 */
const NOT_KEPT =
  "This Mac's calendar has no appointments in the two weeks before and after today, so I can't tell. If you use another calendar, you can connect it in Connections."

/**
 * Also used for days other than the current one: any time within a day gives that day's span.
 * Stepping the date, rather than adding 24 hours, keeps the end at local midnight when the clocks
 * change.
 */
const today = (now: number): TimeSpan => {
  const from = new Date(now).setHours(0, 0, 0, 0)
  return { from, to: new Date(from).setDate(new Date(from).getDate() + 1) }
}
/**
 * The second half of the test is for events without length: one from 9:00 to 9:00 counts in a span
 * that begins at 9:00, while one from 8:00 to 9:00 does not.
 */
const overlaps = ({ start, end }: LocalEvent, from: number, to: number) =>
  start < to && (end > from || start >= from)

async function eventsIn({ read }: SourceReads, from: number, to: number): Promise<LocalEvent[]> {
  const range = { start: new Date(from).toISOString(), end: new Date(to).toISOString(), limit: MAX_EVENTS }
  const { events } = await read('calendar_list_events', range)
  return parseEventRows(events).filter((event) => !event.isOff && overlaps(event, from, to))
}

/**
 * The end is exclusive, so midnight to midnight is one day only when its last millisecond is
 * compared.
 */
const isOneDay = ({ from, to }: TimeSpan) => calendarDays(from, to - 1) === 0

/** What an event is called among those of a span, before which it may have begun. */
function nameIn({ title, start, end, allDay }: LocalEvent, span: TimeSpan, now: number): string {
  const hasBegun = calendarDays(start, span.from) > 0
  if (isOneDay(span)) {
    if (allDay) return `${title}, all day`
    return hasBegun ? `${title} until ${timeText(end)}` : `${title} at ${timeText(start)}`
  }
  // An event that ends at midnight is named by the last day it covers, not by the day after.
  if (hasBegun) return `${title} until ${bareDayText(end - 1, now)}`
  return `${title} ${allDay ? dayText(start, now) : whenText(start, now)}`
}

/** Whoever keeps their appointments elsewhere may have some that this calendar lacks. */
const nothingIn = (when: string, isKept: boolean, more = ''): LocalAnswer => ({
  text: isKept
    ? `You have nothing${more} on your calendar ${when}.`
    : `This Mac's calendar has nothing${more} ${when}.`,
})

async function listAnswer(
  events: readonly LocalEvent[],
  span: TimeSpan,
  { now, isKept }: { now: number; isKept(): Promise<boolean> },
): Promise<LocalAnswer> {
  // For a span that is running, what has ended is left out and the rest is called "more": with
  // five events today of which three are over, the answer is "You have 2 more events today".
  const isNow = span.from <= now && now < span.to
  const left = isNow ? events.filter(({ end }) => end > now) : events
  const when = spanText(span, now)
  const more = left.length < events.length ? ' more' : ''
  if (left.length === 0) return nothingIn(when, await isKept(), more)
  const isDay = isOneDay(span)
  const count = left.length === 1 ? `one${more} event` : `${left.length}${more} events`
  const names = left.map((event) => nameIn(event, span, now))
  // The names of several days are long to listen to, and the card shows them all.
  const most = isDay ? MAX_NAMED : MAX_NAMED_OF_DAYS
  // Six events on one day give four names "and 2 more"; three over several days give only the
  // first. Names of several days are joined with semicolons because a name such as "Lunch on
  // Thursday, December 31, at 9 AM" has commas of its own.
  const told =
    left.length <= most
      ? `: ${isDay ? listWords(names) : names.join('; ')}`
      : isDay
        ? `: ${names.slice(0, most).join(', ')} and ${left.length - most} more`
        : `, the first being ${names[0]}`
  return { text: `You have ${count} ${when}${told}.`, embeds: calendarEmbed(left) }
}

const rangeText = ({ start, end }: { start: number; end: number }) =>
  `from ${timeText(start)} to ${timeText(end)}`

/** The times between the events, within the hours in which people are up. */
function gapsOf(busy: readonly LocalEvent[], { from, to }: TimeSpan) {
  // The hours are those of the day on which the span begins, so this suits only a span within one
  // day. `busy` has to be in order of start.
  const day = new Date(from)
  const hour = (at: number) => new Date(day.getFullYear(), day.getMonth(), day.getDate(), at).getTime()
  // The start may be the current time, so asking about today at 6 PM also counts as evening and
  // looks on until 11 PM.
  const isEvening = from >= hour(EVENING_HOUR)
  const end = Math.min(to, hour(isEvening ? WAKING_HOURS.evening : WAKING_HOURS.to))
  const gaps: { start: number; end: number }[] = []
  let start = Math.max(from, hour(WAKING_HOURS.from))
  // The added entry without length at the end closes the last gap. With events from 9 to 10 and
  // 10:15 to 12 in a day from 8 to 20, the gaps are 8 to 9 and 12 to 20; the quarter of an hour
  // between them is too short.
  for (const next of [...busy, { start: end, end }]) {
    const gap = { start, end: Math.min(next.start, end) }
    if (gap.end - gap.start >= SHORTEST_GAP_MS) gaps.push(gap)
    // The later end wins, so that a short event inside a longer one does not move the start back:
    // after 9 to 12 and then 10 to 11, the next gap still begins at 12.
    start = Math.max(start, next.end)
  }
  return gaps
}

/** The days of the span on which nothing takes the user's time. */
function daysWithout(busy: readonly LocalEvent[], { from, to }: TimeSpan): number[] {
  const days: number[] = []
  // The span may begin in the middle of a day, so each step is widened to its whole day before
  // events are compared with it.
  for (const day = new Date(from); day.getTime() < to; day.setDate(day.getDate() + 1)) {
    const { from: start, to: end } = today(day.getTime())
    if (!busy.some((event) => overlaps(event, start, end))) days.push(start)
  }
  return days
}

async function hasAppointments({ read, now }: SourceReads): Promise<boolean> {
  const [from, to] = [now - KEPT_DAYS * DAY_MS, now + KEPT_DAYS * DAY_MS]
  const range = { start: new Date(from).toISOString(), end: new Date(to).toISOString(), limit: MAX_EVENTS }
  const { events, truncated } = await read('calendar_list_events', range)
  // A cut reply means more appointments than the limit, which is proof enough. All-day entries do
  // not count, so a calendar that holds nothing else is taken as one that is not kept.
  return (
    truncated === true || parseEventRows(events).some((event) => !event.allDay && overlaps(event, from, to))
  )
}

/** Returns undefined for the free hours of several days. */
async function freeAnswer(
  reads: SourceReads,
  given: TimeSpan,
  { whenFree, isKept }: { whenFree: boolean; isKept(): Promise<boolean> },
): Promise<LocalAnswer | undefined> {
  const { now } = reads
  const isDay = isOneDay(given)
  // A moment keeps its own start; any other span that is running is looked at from now on. The
  // wording further down still uses `given`, so the user hears the time as asked.
  const isNow = !given.isMoment && given.from < now && now < given.to
  const span = {
    from: isNow ? now : given.from,
    to: given.isMoment ? given.from + MOMENT_MS : given.to,
  }
  const events = await eventsIn(reads, span.from, span.to)
  const busy = events.filter((event) => event.busy)
  const when = spanText(given, now)
  // Taken from all events rather than the busy ones, so that an all-day entry that leaves the user
  // free is still mentioned.
  const [wholeDay] = events.filter(({ allDay }) => allDay)
  const beside = (word: string) => (wholeDay ? ` Your calendar ${word} has ${wholeDay.title}, all day.` : '')
  if (busy.length === 0)
    return {
      text: `${(await isKept()) ? `You're free ${when}.` : NOT_KEPT}${beside('only')}`,
      embeds: calendarEmbed(events),
    }
  const embeds = calendarEmbed(busy)
  const freeDays = whenFree && !isDay ? daysWithout(busy, span) : []
  if (freeDays.length > 0) {
    // Seven free days give five names "and 2 more days". The names may hold commas, hence the
    // semicolons in that case.
    const days = freeDays.slice(0, MAX_DAYS_NAMED).map((day) => dayText(day, now))
    const more =
      freeDays.length > days.length ? ` and ${countOf(freeDays.length - days.length, 'more day')}` : ''
    return {
      text: `You have no appointments ${more ? days.join('; ') : listWords(days)}${more}.${beside('also')}`,
      embeds,
    }
  }
  if (whenFree && !isDay) return undefined
  const named = busy
    .slice(0, MAX_NAMED)
    .map((event) => (isDay ? `${event.title} ${rangeText(event)}` : nameIn(event, span, now)))
  const rest = busy.length > named.length ? ` and ${busy.length - named.length} more` : ''
  const taken = `${isDay && !rest ? listWords(named) : named.join(isDay ? ', ' : '; ')}${rest}`
  // Gaps are worked out only for a stretch within one day. A moment, or several days, gets just
  // what is in the way.
  if (given.isMoment || !isDay)
    return { text: `You have ${taken}${isDay ? ` ${dayText(given.from, now)}` : ''}.`, embeds }
  const gaps = gapsOf(busy, span).map(rangeText)
  // The hours that are free take the place of those that the ask names.
  const day = when.replace(` ${rangeText({ start: given.from, end: given.to })}`, '')
  // Taking the range out above works because spanText words it exactly as rangeText does: "today
  // from 1 PM to 5 PM" becomes "today", followed by the free hours. Without a gap, the full
  // wording stays.
  const free = gaps.length > 0 ? `You're free ${day} ${listWords(gaps)}.` : `You have no free time ${when}.`
  return { text: `${free}${whenFree ? '' : ` You have ${taken}.`}${beside('also')}`, embeds }
}

/**
 * A video call takes precedence over a location. With neither, the result is falsy, which oneEvent
 * relies on to leave the place out.
 */
const placeOf = ({ location, video }: LocalEvent) =>
  video ? `on ${video.provider}` : location && `at ${location}`

const timeOf = ({ start, end, allDay }: LocalEvent, now: number) =>
  allDay ? daysText(start, end, now) : whenText(start, now)

/** `lead` begins the sentence with the event's title in it. */
function oneEvent(event: LocalEvent, lead: string, now: number, { where, ends }: CalendarAsk): LocalAnswer {
  const place = placeOf(event)
  const time = ends && !event.allDay ? `${dayText(event.start, now)} ${rangeText(event)}` : timeOf(event, now)
  const unknown = where && !place ? " Your calendar doesn't say where." : ''
  return {
    text: `${lead} ${time}${place ? `, ${place}` : ''}.${unknown}`,
    embeds: calendarEmbed([event]),
  }
}

async function findAnswer({ now, read }: SourceReads, ask: CalendarAsk) {
  // Without a span, the search runs from now through the next FIND_DAYS days.
  const { words = [], kind = '', span } = ask
  const from = span?.from ?? now
  const to = span?.to ?? now + FIND_DAYS * DAY_MS
  const { events } = await read('calendar_search', {
    query: words.join(' '),
    limit: 20,
    start: new Date(from).toISOString(),
    end: new Date(to).toISOString(),
  })
  // "My lunch with Tom" is no party to which he comes. "My meeting with him" may be one. What the notes hold may be by the way.
  const fits = ({ title, location, attendees }: JsonObject) => {
    // Every word asked for has to match the title, the location or a guest, with accents ignored
    // on both sides. For "lunch" with "Tom", an event titled "Lunch" with Tom as a guest fits, but
    // "Team sync" with the same guest does not, as its title lacks the kind. An ask without words
    // fits everything.
    const name = textOr(title, '')
    const mayNameGuest = isAnyEvent(kind) || name.toLowerCase().includes(kind)
    const guests = mayNameGuest ? listOf(attendees) : []
    const known = wordsOf(withoutAccents([name, textOr(location, ''), ...guests].join(' ')))
    return words.flatMap((word) => wordsOf(withoutAccents(word))).every((word) => known.some(matcherOf(word)))
  }
  const all = parseEventRows(objectsOf(events).filter(fits)).filter(
    ({ end, isOff }) => !isOff && (end > now || span),
  )
  // The kind is a preference, not a condition: if no title holds it, all matches stay. Only the
  // title is lowered, so the kind has to come in lower case.
  const ofKind = all.filter(({ title }) => title.toLowerCase().includes(kind))
  const found = ofKind.length > 0 ? ofKind : all
  const [next, ...later] = found
  if (!next) return undefined
  const answer = oneEvent(next, `${next.title} is`, now, ask)
  // A later event of the same title is told as the next occurrence, unless the ask named a span.
  const [second] = later.filter(({ title }) => title === next.title)
  const again = second && !span ? ` After that, ${timeOf(second, now)}.` : ''
  return { ...answer, text: `${answer.text}${again}`, embeds: calendarEmbed(found.slice(0, 3)) }
}

/** Returns undefined when the calendar does not know, or has too many events to tell them all apart. */
export async function answerFromCalendar(
  reads: SourceReads,
  ask: CalendarAsk,
): Promise<LocalAnswer | undefined> {
  // Stays true once any reply was cut. A count, a list, free time or the last event could then be
  // wrong, so these give no answer. hasAppointments gets the unwrapped reads, so its own cut reply
  // does not spoil an answer.
  let isCut = false
  const answer = await answerFrom(
    {
      ...reads,
      async read(...call) {
        const reply = await reads.read(...call)
        isCut ||= reply.truncated === true
        return reply
      },
    },
    ask,
    () => hasAppointments(reads),
  )
  // The earliest ones are always there.
  return isCut && !['find', 'next', 'first'].includes(ask.want) ? undefined : answer
}

async function answerFrom(
  reads: SourceReads,
  ask: CalendarAsk,
  isKept: () => Promise<boolean>,
): Promise<LocalAnswer | undefined> {
  const { now } = reads
  const { want, whenFree = false } = ask
  if (want === 'find') return findAnswer(reads, ask)
  if (want === 'free') return freeAnswer(reads, ask.span ?? today(now), { whenFree, isKept })
  if (want === 'next' || want === 'first' || want === 'last') {
    const span = ask.span ?? (want === 'next' ? { from: now, to: now + COMING_DAYS * DAY_MS } : today(now))
    // All-day events are never the next, first or last one, and "next" also skips what has already
    // begun.
    const events = (await eventsIn(reads, span.from, span.to)).filter(
      ({ allDay, start }) => !allDay && (want !== 'next' || start > now),
    )
    const event = events.at(want === 'last' ? -1 : 0)
    if (event) return oneEvent(event, `Your ${want} event is ${event.title},`, now, ask)
    const when = ask.span || want !== 'next' ? spanText(span, now) : 'in the next two weeks'
    return nothingIn(when, await isKept())
  }
  const span = ask.span ?? today(now)
  const events = await eventsIn(reads, span.from, span.to)
  if (want === 'list') return listAnswer(events, span, { now, isKept })
  // An empty calendar that is not kept gets the careful wording instead of "You have no events".
  if (events.length === 0 && !(await isKept())) return nothingIn(spanText(span, now), false)
  const count = events.length === 0 ? 'no events' : countOf(events.length, 'event')
  return { text: `You have ${count} ${spanText(span, now)}.`, embeds: calendarEmbed(events) }
}
