/*
 * Words times for the history and groups sessions by day. `now` is a parameter so that a whole
 * list is measured against one moment.
 */
import { calendarDays } from '../../../../shared/util/calendar-days.ts'
import type { WorkSession } from '../../../shared/work-sessions/session.ts'
import { sessionLastAt } from './session-facts.ts'

export function dayLabel(at: number, now = Date.now()): string {
  // A time of 0, NaN or infinity counts as unknown.
  if (!at || !Number.isFinite(at)) return 'Earlier'
  const days = calendarDays(at, now)
  if (days <= 0) return 'Today'
  if (days === 1) return 'Yesterday'
  return new Date(at).toLocaleDateString([], { month: 'short', day: 'numeric' })
}

/** "now", "5 min", "3 h" or "12 d" */
export function relTime(at: number, now = Date.now()): string {
  // Each unit is rounded down: 119 minutes give "1 h", and 47 hours give "1 d".
  const minutes = Math.floor((now - at) / 60_000)
  if (minutes < 1) return 'now'
  if (minutes < 60) return `${minutes} min`
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? `${hours} h` : `${Math.floor(hours / 24)} d`
}

export interface HistoryDay {
  label: string
  /** The newest first. */
  sessions: WorkSession[]
}

/** Groups the sessions by the day of their last ask, the newest day first. */
export function historyDays(sessions: readonly WorkSession[], now = Date.now()): HistoryDay[] {
  const newestFirst = sessions.toSorted((one, other) => sessionLastAt(other) - sessionLastAt(one))
  // Clamping puts times ahead of `now` into today's group instead of a second one with the same
  // label. Groups keep the sorted order.
  const days = Map.groupBy(newestFirst, (session) => Math.max(0, calendarDays(sessionLastAt(session), now)))
  return [...days.values()].map((ofDay) => ({
    label: dayLabel(sessionLastAt(ofDay[0]!), now),
    sessions: ofDay,
  }))
}
