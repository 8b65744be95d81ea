/*
 * Picks the current and the coming event from a calendar listing, and shapes an event into a
 * size-limited row with local times.
 */
import type { EventRow } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { LIMITS } from '../limits.ts'
import type { CalendarEvent } from '../readers.ts'
import { localIso } from './time.ts'

export const NEXT_EVENT_WITHIN_MS = 12 * 3_600_000

/** Of several events under way, a video call wins, and then the one that started last. */
export function pickEvents(events: readonly CalendarEvent[], nowMs: number) {
  // A time that is not finite would make the comparisons and sorts below meaningless.
  const timed = events.filter(
    ({ allDay, start, end }) => !allDay && Number.isFinite(start) && Number.isFinite(end),
  )
  // The end is exclusive and the start inclusive: at 10:00, a meeting from 9:00 to 10:00 is over,
  // and one that starts at 10:00 is `now`, not `next`.
  const [now] = timed
    .filter(({ start, end }) => start <= nowMs && end > nowMs)
    .sort((a, b) => Number(!!b.video) - Number(!!a.video) || b.start - a.start)
  // The window includes its last moment: at 8:00, an event at 20:00 still counts. The earliest
  // start wins.
  const [next] = timed
    .filter(({ start }) => start > nowMs && start <= nowMs + NEXT_EVENT_WITHIN_MS)
    .sort((a, b) => a.start - b.start)
  return presentFields({ now, next })
}

export function eventRow(id: string, event: CalendarEvent, timeZone?: string): EventRow {
  const { title, start, end, attendees, video } = event
  return {
    id,
    title: cutCharsSafe(title, LIMITS.title),
    start: localIso(start, timeZone),
    end: localIso(end, timeZone),
    ...presentFields({
      attendees: attendees?.slice(0, LIMITS.attendees),
      video: video && { provider: video.provider, url: video.url },
    }),
  }
}
