import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { listOf, objectsOf } from '../../../../shared/util/present.ts'
import { findVideoLink } from './video-link.ts'

const MAX_TITLE_CHARS = 160
const MAX_ATTENDEES = 20
const DAY = /^\s*(\d{4})-(\d\d)-(\d\d)/
const HAS_OFFSET = /(?:z|[+-]\d\d:?\d\d)$/i

/** An event of the user's calendars. `start` and `end` are in milliseconds since 1970. */
export interface LocalEvent {
  id: string
  title: string
  start: number
  end: number
  allDay: boolean
  attendees: string[]
  location: string
  /** The user has declined the event, or it was cancelled. */
  isOff: boolean
  /** The time is taken: the event is not off, does not last whole days, and is not marked as free. */
  busy: boolean
  video: { provider: string; url: string } | null
}

/** The midnight at which the day of a date begins, `later` days on. */
function midnight(date: string, later = 0): number {
  const [, year, month, day] = DAY.exec(date) ?? []
  return new Date(Number(year), Number(month) - 1, Number(day) + later).getTime()
}

/** Reads a time, or a day, which begins at midnight. A time without an offset is local time. */
export function readInstant(said: string): { at: number; isDay: boolean } {
  const text = said.trim()
  const isDay = DAY.test(text) && text.length === 10 && !HAS_OFFSET.test(text)
  return { at: isDay ? midnight(text) : Date.parse(text.replace(' ', 'T')), isDay }
}

/** Reads the rows of the system's calendar, the earliest event first. A row without a usable start is dropped. */
export function parseEventRows(rows: unknown): LocalEvent[] {
  const events = new Map<string, LocalEvent>()
  for (const row of objectsOf(rows)) {
    const [from, until] = [textOr(row.start, ''), textOr(row.end, '')]
    const allDay = row.all_day === true
    const start = allDay ? midnight(from) : readInstant(from).at
    // The end date of an event that lasts whole days is its last day.
    const end = allDay ? midnight(DAY.test(until) ? until : from, 1) : readInstant(until).at
    if (Number.isNaN(start)) continue
    const title = oneLine(textOr(row.title, ''), MAX_TITLE_CHARS)
    const id = textOr(row.id, '') || title
    const isOff = /^declined$/i.test(textOr(row.my_status, '')) || /^cancel/i.test(textOr(row.status, ''))
    events.set(`${id}@${start}`, {
      id,
      start,
      allDay,
      title: title || 'Untitled event',
      end: end > start ? end : allDay ? midnight(from, 1) : start,
      attendees: listOf(row.attendees)
        .map((name) => trimmedText(name))
        .filter(Boolean)
        .slice(0, MAX_ATTENDEES),
      location: trimmedText(row.location, MAX_TITLE_CHARS),
      isOff,
      busy: !allDay && !isOff && !/^free$/i.test(textOr(row.availability, '')),
      video: findVideoLink(row),
    })
  }
  return [...events.values()].toSorted((one, other) => one.start - other.start || one.end - other.end)
}
