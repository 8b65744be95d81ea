import type { ReminderAsk } from '../../../../shared/asks/local-sources/reminder-ask.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import type { LocalAnswer, SourceReads } from './answer.ts'
import { spanText, whenText } from './time-words.ts'

const MAX_NAMED = 5

export interface OwnReminder {
  title: string
  /** In milliseconds since 1970. */
  due: number
}

/** Lists the open reminders of the system, and those that Jarn keeps itself because they are due soon. */
export async function answerFromReminders(
  { read, now }: SourceReads,
  { span }: ReminderAsk,
  own: readonly OwnReminder[],
): Promise<LocalAnswer> {
  const { reminders } = await read('reminders_list', { limit: 200 })
  const listed = objectsOf(reminders)
    .map(({ title, due }) => ({ title: trimmedText(title, 120), due: Date.parse(textOr(due, '')) }))
    .filter(({ title }) => title)
  const wanted = [...own, ...listed]
    // What is overdue still has to be done today.
    .filter(({ due }) => !span || (due < span.to && (due >= span.from || span.from <= now)))
    .toSorted((one, other) => (one.due || Number.POSITIVE_INFINITY) - (other.due || Number.POSITIVE_INFINITY))
  const when = span ? ` ${spanText(span, now)}` : ''
  if (wanted.length === 0) return { text: `You have no open reminders${when}.` }
  const named = wanted
    .slice(0, MAX_NAMED)
    .map(({ title, due }) =>
      due ? `${title}, ${due < now ? 'overdue since' : 'due'} ${whenText(due, now)}` : title,
    )
  const more = wanted.length > named.length ? `; and ${wanted.length - named.length} more` : ''
  const count = wanted.length === 1 ? 'one reminder' : `${wanted.length} reminders`
  return { text: `You have ${count}${when}: ${named.join('; ')}${more}.` }
}
