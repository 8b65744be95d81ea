/*
 * Checks both ways in which reminder_set can succeed, the system's Reminders and the timer in
 * their place, and the failures that must do neither. setUp fakes the two dependencies and returns
 * them with the tool, so a test can see which one was used.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ReminderResult } from '../../../../shared/daily/notifications.ts'
import { createReminderTools } from './reminders.ts'

// The time has no zone, so it is local, as is the one in ask. The tests give the same result in
// any time zone.
beforeEach(() => vi.useFakeTimers({ now: new Date('2027-03-05T11:00') }))
afterEach(() => vi.useRealTimers())

const ask = { text: 'Call the plumber, 555 0142', at: '2027-03-05T13:30' }

function setUp(failure?: { error: string; spoken: string }) {
  const set = vi.fn(() => ({ ok: true as const, timer: {} as never }))
  const addReminder = vi.fn(
    async (request: { title: string; dueAt: number }): Promise<ReminderResult> =>
      failure ? { ok: false, ...failure } : { ok: true, ...request },
  )
  return { set, addReminder, ...createReminderTools({ addReminder, timers: () => ({ set }) }) }
}

it('adds a reminder at a local time', async () => {
  const { reminder_set, addReminder, set } = setUp()
  expect(await reminder_set(ask)).toBe('"Call the plumber, 555 0142" is in Reminders, due at 1:30 PM.')
  expect(addReminder).toHaveBeenCalledWith({ title: ask.text, dueAt: new Date(ask.at).getTime() })
  expect(set).not.toHaveBeenCalled()
})

it('sets a timer where the system has no Reminders', async () => {
  const { reminder_set, set } = setUp({ error: 'no_helper', spoken: '' })
  expect(await reminder_set(ask)).toContain('Jarn reminds the user')
  // From 11:00 to 13:30 is 150 minutes. The timer takes a duration where Reminders takes a due
  // time.
  expect(set).toHaveBeenCalledWith({ durationMs: 150 * 60_000, label: ask.text, reminder: true })
})

it('throws when the user refuses access, and without a time', async () => {
  // An error other than no_helper must surface its spoken text, and must not fall back to a timer.
  const { reminder_set } = setUp({ error: 'reminders_off', spoken: 'Allow Reminders first.' })
  await expect(reminder_set(ask)).rejects.toThrow('Allow Reminders first.')
  // The day alone does parse, and is turned down because it has no colon.
  for (const at of [undefined, '2027-03-06'])
    await expect(reminder_set({ text: 'Call', at })).rejects.toThrow('reminder_set needs')
})
