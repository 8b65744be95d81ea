import type { ReminderResult } from '../../../shared/daily/notifications.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { helperErrorText } from '../../connectors/local/error-text.ts'
import type { LocalFailure, LocalHelper } from '../../connectors/local/helper.ts'

const MAX_TITLE_CHARS = 200
const PAST_ALLOWANCE_MS = 60_000
const PRIVACY_LINE = "I didn't add the reminder, because control of apps is off in Jarn's Privacy settings."

interface ReminderDeps {
  axControlAllowed(): boolean
  helper: LocalHelper
  /** Tells the user, until the request settles, that the system asks for access to `name`. */
  watchPrompt<Reply>(name: string, request: Promise<Reply>): Promise<Reply>
}

/** "2027-03-05T17:30:00", in the local time zone. */
const localTimeText = (at: number) =>
  new Date(at - new Date(at).getTimezoneOffset() * 60_000).toISOString().slice(0, 19)

/** Returns the line to say when the request is not usable. */
function reminderArgs(request: unknown, now: number): { title: string; dueAt: number } | string {
  const fields = asObject(request) ?? {}
  const title = cutCharsSafe(
    oneLine(textOr(fields.title, '')).replace(/(?<![.!?])[.!?]+$/, ''),
    MAX_TITLE_CHARS,
  )
  const dueAt = new Date(numberOr(fields.dueAt, Number.NaN)).getTime()
  if (!title) return 'What should I remind you about?'
  if (Number.isNaN(dueAt)) return "I didn't catch when to remind you."
  if (now - dueAt > PAST_ALLOWANCE_MS) return 'That time has already passed. When should I remind you?'
  return { title, dueAt }
}

const failure = (reply: LocalFailure): ReminderResult => ({
  ok: false,
  error: reply.error,
  spoken: helperErrorText(reply),
})

/** Adds an item to the system's Reminders, and first asks for access if the user has never decided. */
export async function createReminder(
  request: unknown,
  { axControlAllowed, helper, watchPrompt }: ReminderDeps,
): Promise<ReminderResult> {
  const args = reminderArgs(request, Date.now())
  if (typeof args === 'string') return { ok: false, error: 'bad_input', spoken: args }
  if (!axControlAllowed()) return { ok: false, error: 'privacy-gate', spoken: PRIVACY_LINE }

  let access = await helper('access', {})
  if (!access.ok) return failure(access)
  if (access.reminders === 'not-determined') {
    // In the helper's requests, "calendar" covers reminders and "events" covers the calendar alone.
    access = await watchPrompt('Calendar and Reminders', helper('request', { source: 'calendar' }))
  }
  if (!access.ok || access.reminders !== 'granted') return failure({ ok: false, error: 'reminders_off' })

  const reply = await helper('reminders_create', { title: args.title, due: localTimeText(args.dueAt) })
  if (!reply.ok) return failure(reply)
  return { ok: true, ...args, ...presentFields({ list: textOr(asObject(reply.created)?.list, '') }) }
}
