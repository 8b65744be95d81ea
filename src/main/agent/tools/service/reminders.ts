import type { ReminderRequest, ReminderResult } from '../../../../shared/daily/notifications.ts'
import { spokenWhen } from '../../../../shared/daily/timers/lines.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import type { TimerStore } from '../../../daily/timers/timer-store.ts'
import { withUnsaved } from './timers.ts'

export interface ReminderDeps {
  addReminder(request: ReminderRequest): Promise<ReminderResult>
  timers(): Pick<TimerStore, 'set'>
}

/** Lets a plan set a reminder. Throws with a sentence for the planner. */
export const createReminderTools = ({ addReminder, timers }: ReminderDeps) => ({
  async reminder_set(input: JsonObject): Promise<string> {
    const title = trimmedText(input.text)
    const at = trimmedText(input.at)
    const dueAt = Date.parse(at)
    // A day alone would count as midnight in London, which may be the day before here.
    if (!title || Number.isNaN(dueAt) || !at.includes(':'))
      throw new Error('reminder_set needs {"text": "Call Ada, 555 0100", "at": "2027-03-05T13:30"}.')
    const when = spokenWhen(dueAt, Date.now())
    const result = await addReminder({ title, dueAt })
    if (result.ok) return `"${result.title}" is in Reminders, due ${when}.`
    if (result.error !== 'no_helper') throw new Error(result.spoken)
    // Windows has no Reminders. A timer does for up to a day.
    const set = timers().set({ durationMs: dueAt - Date.now(), label: title, reminder: true })
    if (!set.ok) throw new Error(set.error)
    return withUnsaved(`Jarn reminds the user of "${title}" ${when}.`, set)
  },
})

export type ReminderTools = ReturnType<typeof createReminderTools>
