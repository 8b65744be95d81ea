import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { LocalHelper } from '../helper.ts'
import { readInstant } from './event-rows.ts'

/** The earliest come first, and many people never tick off the old ones. */
const MAX_REMINDERS = 1000
const MAX_TITLE_CHARS = 120

export interface Reminder {
  title: string
  /** In milliseconds since 1970; NaN without a date. */
  due: number
  /** It is due on that day, at no time of it. */
  isDay?: boolean
}

export const parseReminderRows = (rows: unknown): Reminder[] =>
  objectsOf(rows).flatMap(({ title: said, due }) => {
    const title = trimmedText(said, MAX_TITLE_CHARS)
    const { at, isDay } = readInstant(textOr(due, ''))
    return title ? { title, due: at, isDay } : []
  })

/** Reads the open reminders that are due before a time. It never rejects, and never asks for access. */
export type ReadReminders = (beforeMs: number) => Promise<Reminder[]>

export const createReadReminders =
  (helper: LocalHelper): ReadReminders =>
  async (beforeMs) => {
    const due_before = new Date(beforeMs).toISOString()
    const reply = await helper('reminders_list', { due_before, limit: MAX_REMINDERS })
    return reply.ok ? parseReminderRows(reply.reminders).filter(({ due }) => due < beforeMs) : []
  }
