import type { LocalFailure } from './helper.ts'

const ACCESS_OFF = new Map([
  ['calendar_off', { name: 'Calendar', pane: 'Calendars' }],
  ['reminders_off', { name: 'Reminders', pane: 'Reminders' }],
  ['contacts_off', { name: 'Contacts', pane: 'Contacts' }],
])

const FAILURES = new Map([
  ['not_found', 'Not found'],
  ['bad_input', 'That input was not usable'],
  ['read_only', 'That calendar or list cannot be changed'],
])

/** The line to say for a failed op of the Mac's own sources. */
export function helperErrorText({ error, detail }: LocalFailure): string {
  if (error === 'no_helper') return 'This Mac source is not available right now.'
  const off = ACCESS_OFF.get(error)
  if (off) return `${off.name} access is off. You can turn it on in System Settings, Privacy, ${off.pane}.`
  return `${FAILURES.get(error) ?? 'The Mac could not do that'}${detail ? `: ${detail}` : ''}.`
}
