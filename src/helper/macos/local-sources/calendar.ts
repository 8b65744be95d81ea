import { numberOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { Refusal } from '../../program/commands/command.ts'
import { type Op, searchTerms } from './op.ts'
import type { RunScript } from './run-script.ts'
import { EVENT_KIT_SCRIPT } from './scripts/event-kit.ts'
import { dayText, endOf, readTime, timeText } from './times.ts'

const YEAR_MS = 366 * 24 * 3_600_000
const MAX_EVENTS = 200

const STATES = ['', 'confirmed', 'tentative', 'cancelled']
const AVAILABILITIES = ['busy', 'free', 'tentative', 'unavailable']
const ANSWERS = ['', 'pending', 'accepted', 'declined', 'tentative', 'delegated']

interface Event {
  id: string
  title: string
  start: number
  end: number
  allDay: boolean
  location: string
  notes: string
  url: string
  calendar: string
  repeats: boolean
  status: number
  availability: number
  guests: { name: string; isUser: boolean; answer: number; isPerson: boolean }[]
}

/** The other people who were invited. The attendees are those who have not declined. */
function peopleOf(guests: Event['guests']) {
  const people = guests.filter(({ name, isUser, isPerson }) => name && isPerson && !isUser)
  const whoSaid = (said: string) =>
    people.flatMap(({ name, answer }) => (ANSWERS[answer] === said ? name : []))
  const declined = whoSaid('declined')
  return {
    attendees: people.map(({ name }) => name).filter((name) => !declined.includes(name)),
    declined_by: declined,
    tentative_by: whoSaid('tentative'),
    unanswered_by: whoSaid('pending'),
  }
}

const rowOf = ({ id, title, start, end, allDay, guests, ...event }: Event) => ({
  id,
  title,
  // Since macOS 13 the last day ends a second before midnight, and until then it ended at midnight.
  ...(allDay
    ? { start: dayText(start), end: dayText(Math.max(start, end - 1000)), all_day: true }
    : { start: timeText(start), end: timeText(end) }),
  ...presentFields({
    // A place that was chosen in Calendar has its name and its address on lines of their own.
    location: event.location.replace(/\s*\n\s*/g, ', '),
    notes: event.notes,
    url: event.url,
    calendar: event.calendar,
    recurring: event.repeats,
    status: STATES[event.status],
    availability: AVAILABILITIES[event.availability],
    my_status: ANSWERS[guests.find(({ isUser }) => isUser)?.answer ?? 0],
    ...peopleOf(guests),
  }),
})

export function createCalendarOps(runScript: RunScript): Record<string, Op> {
  async function events(from: number, to: number, terms: string[][], limit: unknown) {
    if (!(to >= from)) throw new Refusal('bad_input', { detail: 'the end is before the start' })
    const max = numberOr(limit, MAX_EVENTS)
    const input = { from, to, terms, max: max + 1 }
    const found = (await runScript(EVENT_KIT_SCRIPT, 'events', input)) as Event[]
    return { events: found.slice(0, max).map(rowOf), truncated: found.length > max }
  }

  return {
    async calendar_list_events({ start, end, limit }) {
      const [from, to] = [readTime(start), readTime(end)]
      if (!from || !to) throw new Refusal('bad_input', { detail: 'it needs a start and an end' })
      return events(from.at, endOf(to), [], limit)
    },
    async calendar_search({ query, start, end, limit }) {
      const from = readTime(start)?.at ?? Date.now()
      const to = readTime(end)
      return events(from, to ? endOf(to) : from + YEAR_MS, searchTerms(query), limit)
    },
    async calendar_create_event({ title, start, end, all_day, ...more }) {
      const [from, to] = [readTime(start), readTime(end)]
      const allDay = all_day === true || from?.isDay === true
      if (!title || !from || !to || !(endOf(to) >= from.at)) throw new Refusal('bad_input')
      const created = await runScript(EVENT_KIT_SCRIPT, 'addEvent', {
        ...more,
        title,
        allDay,
        from: from.at,
        to: allDay ? endOf({ ...to, isDay: true }) : to.at,
      })
      return { created }
    },
  }
}
