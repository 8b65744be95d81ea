/*
 * Drives the timer tools against a real store in a temporary folder, with a clock that moves only
 * when the test sets it, so times left and end times come out exact. The long test is one sequence
 * on a shared store: its steps rely on the timers and the clock that earlier ones left, so they
 * can't be reordered freely.
 */
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { TimerStore } from '../../../daily/timers/timer-store.ts'
import { createTimerTools, durationOf } from './timers.ts'

// The date is built from local parts, so it is 3 PM in whichever time zone the tests run.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 10, 15) }))
afterEach(() => void vi.useRealTimers())

// A numeric `duration_ms` wins over the units. The second row adds 3,600,000 + 1,800,000 + 1,000,
// with the minutes given as a string.
it.each([
  [{ minutes: 5 }, 300_000],
  [{ hours: 1, minutes: '30', seconds: 1 }, 5_401_000],
  [{ duration_ms: 1500.4, minutes: 5 }, 1500],
  [{}, undefined],
  [{ seconds: 0 }, undefined],
])('reads %j as %j ms', (input, ms) => {
  expect(durationOf(input)).toBe(ms)
})

it('sets, prolongs, tells and cancels timers by their labels, and says what is wrong', async () => {
  const store = new TimerStore({ storagePath: join(tempFolder(), 'timers.json'), onFire() {} })
  const { timer_set, timer_extend, timers_left, timer_cancel } = createTimerTools(() => store)
  expect(await timer_set({ minutes: 9, label: 'the pasta' })).toBe(
    'The 9 minute timer for the pasta runs, and ends at 3:09 PM.',
  )
  await timer_set({ minutes: 3 })
  expect(await timers_left()).toContain('You have two timers.')
  await expect(timer_cancel({ label: 'tea' })).rejects.toThrow('No timer is called tea. You have two timers.')
  vi.setSystemTime(Date.now() + 60_000)
  expect(await timer_extend({ label: 'pasta', minutes: 2 })).toBe(
    'The 9 minute timer for the pasta had 8 minutes left. Now it has 10 minutes left, and ends at 3:11 PM.',
  )
  expect(await timer_cancel({ label: 'Pasta' })).toBe(
    'Canceled your 10 minute timer for the pasta. You still have a 3 minute timer running.',
  )
  await expect(timer_set({ label: 'tea' })).rejects.toThrow('timer_set needs')
  await expect(timer_set({ hours: 30 })).rejects.toThrow('up to 24 hours')
  // This reminder ends in one minute, before the other timer, yet a call without a label must
  // still pick the ordinary one.
  store.set({ durationMs: 60_000, label: 'to call Ada', reminder: true })
  expect(await timer_extend({ minutes: 1 })).toContain('The 3 minute timer had 2 minutes left.')
  expect(await timer_cancel({})).toContain('Canceled your 3 minute timer.')
  store.dispose()
})
