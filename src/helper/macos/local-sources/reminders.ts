/*
 * Lists and creates reminders through the EventKit script, which itself checks access and answers
 * with an error that becomes a `Refusal`. The script only separates open from completed reminders;
 * list name, due date, order and limit are applied here.
 */
import { numberOr, textOr } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Op } from './op.ts'
import type { RunScript } from './run-script.ts'
import { EVENT_KIT_SCRIPT } from './scripts/event-kit.ts'
import { endOf, readTime, timeText } from './times.ts'

const MAX_REMINDERS = 200

interface Reminder {
  id: string
  title: string
  notes: string
  list: string
  /** Year, month and day, when it has a date. */
  day?: [number, number, number]
  /** When it has a time too. */
  at?: number
  /** When it was completed. */
  completed?: number
}

/**
 * A day without a time is padded, so [2025, 3, 7] gives "2025-03-07" and such texts sort by date.
 * Without a day the text is empty, which the filter and the sort rely on.
 */
const dueText = ({ day, at }: Reminder): string => {
  if (at !== undefined) return timeText(at)
  return day ? day.map((part) => String(part).padStart(2, '0')).join('-') : ''
}

export function createReminderOps(runScript: RunScript): Record<string, Op> {
  return {
    async reminders_list({ due_before, list, completed, limit }) {
      const before = readTime(due_before)
      const wanted = textOr(list, '').toLowerCase()
      const all = (await runScript(EVENT_KIT_SCRIPT, 'reminders', {
        completed: completed === true,
      })) as Reminder[]
      // With `due_before`, reminders without a due date drop out. Completed ones come newest
      // first; open ones all count as 0 there, so dated ones lead, ordered by their due text.
      const rows = all
        .filter((reminder) => !wanted || reminder.list.toLowerCase() === wanted)
        .map((reminder) => ({ ...reminder, due: dueText(reminder) }))
        .filter(({ due }) => !before || (due && readTime(due)!.at <= endOf(before)))
        .toSorted(
          (one, other) =>
            (other.completed ?? 0) - (one.completed ?? 0) ||
            Number(!one.due) - Number(!other.due) ||
            one.due.localeCompare(other.due),
        )
      const max = numberOr(limit, MAX_REMINDERS)
      return {
        reminders: rows.slice(0, max).map(({ title, due, list: of, notes, completed: at }) => ({
          title,
          ...presentFields({ due, list: of, notes, completed: at && timeText(at) }),
        })),
        truncated: rows.length > max,
      }
    },
    async reminders_create({ title, due, notes, list }) {
      const time = readTime(due)
      if (!title) throw new Refusal('bad_input')
      // Without a due time both fields are left out. For a whole day `hasTime` is false, so the
      // script stores only the date and adds no alarm.
      const created = await runScript(EVENT_KIT_SCRIPT, 'addReminder', {
        title,
        notes,
        list,
        ...(time && { at: time.at, hasTime: !time.isDay }),
      })
      return { created }
    },
  }
}
