import type { ReminderAsk } from '../../../../shared/asks/local-sources/reminder-ask.ts'
import { parseReminderRows, type Reminder } from '../calendar/read-reminders.ts'
import type { LocalAnswer, SourceReads } from './answer.ts'
import { dayText, spanText, whenText } from './time-words.ts'

const MAX_NAMED = 5

/** A reminder for a day is overdue only when the day is over. */
export function dueText({ due, isDay = false }: Reminder, now: number): string {
  const end = isDay ? new Date(due).setHours(23, 59, 59, 999) : due
  const when = isDay ? dayText(due, now) : whenText(due, now)
  return end < now ? `overdue since ${when.replace(/^on /, '')}` : `due ${when}`
}

/** Lists the open reminders of the system, and those that Jarn keeps itself because they are due soon. */
export async function answerFromReminders(
  { read, now }: SourceReads,
  { span }: ReminderAsk,
  own: readonly Reminder[],
): Promise<LocalAnswer> {
  const { reminders } = await read('reminders_list', { limit: 200 })
  const wanted = [...own, ...parseReminderRows(reminders)]
    // What is overdue still has to be done today.
    .filter(({ due }) => !span || (due < span.to && (due >= span.from || span.from <= now)))
    .toSorted((one, other) => (one.due || Number.POSITIVE_INFINITY) - (other.due || Number.POSITIVE_INFINITY))
  const when = span ? ` ${spanText(span, now)}` : ''
  if (wanted.length === 0) return { text: `You have no open reminders${when}.` }
  const named = wanted
    .slice(0, MAX_NAMED)
    .map((reminder) => (reminder.due ? `${reminder.title}, ${dueText(reminder, now)}` : reminder.title))
  const more = wanted.length > named.length ? `; and ${wanted.length - named.length} more` : ''
  const count = wanted.length === 1 ? 'one reminder' : `${wanted.length} reminders`
  return { text: `You have ${count}${when}: ${named.join('; ')}${more}.` }
}
