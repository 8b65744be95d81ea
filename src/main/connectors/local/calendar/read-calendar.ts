import { helperErrorText } from '../error-text.ts'
import type { LocalHelper } from '../helper.ts'
import { type LocalEvent, parseEventRows } from './event-rows.ts'

const MAX_EVENTS = 200

/** `line` tells the user why the calendar could not be read. */
export type CalendarRead = { ok: true; events: LocalEvent[] } | { ok: false; error: string; line: string }

/** Reads the events that overlap a time range, given in ms. It never rejects, and never asks for access. */
export type ReadCalendar = (fromMs: number, toMs: number) => Promise<CalendarRead>

export const createReadCalendar =
  (helper: LocalHelper): ReadCalendar =>
  async (fromMs, toMs) => {
    const reply = await helper('calendar_list_events', {
      start: new Date(fromMs).toISOString(),
      end: new Date(toMs).toISOString(),
      limit: MAX_EVENTS,
    })
    if (!reply.ok) return { ok: false, error: reply.error, line: helperErrorText(reply) }
    return { ok: true, events: parseEventRows(reply.events) }
  }
