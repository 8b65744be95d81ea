/*
 * Runs what a user says through the parser and carryOutTimerAsk, then compares the line that Jarn
 * answers with and, in many cases, the timers still in the store. The timer calls of the bridge go
 * straight to a real TimerStore, so its own rules apply, while createReminder is faked. A fake
 * clock makes the lengths and due times in the answers exact.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempStorage } from '../../../../main/daily/stored-file.testing.ts'
import { TimerStore } from '../../../../main/daily/timers/timer-store.ts'
import type { ReminderResult } from '../../../../shared/daily/notifications.ts'
import { parseTimerAsk } from './ask.ts'
import { carryOutTimerAsk, type TimerBridge } from './carry-out.ts'

// 10 AM local time on a Friday. The cases count on it: 5 PM is seven hours off, and Monday is more
// than a day away.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 2, 5, 10) }))
afterEach(() => vi.useRealTimers())

/**
 * Each call makes its own store, so no timer carries over between cases. Without reminderFailure,
 * the reminder request comes back as a success, and its title ends up in the answer.
 */
function setUp(reminderFailure?: ReminderResult) {
  const store = new TimerStore({ storagePath: tempStorage().storagePath, onFire() {} })
  const jarn: TimerBridge = {
    setTimer: async (request) => store.set(request),
    cancelTimer: async (which) => store.cancel(which),
    listTimers: async () => store.live(),
    createReminder: async (request) => reminderFailure ?? { ok: true, ...request },
  }
  return {
    // The text must parse as a timer ask: carryOutTimerAsk reads ask.kind at once and would throw
    // on null.
    ask: (said: string) => carryOutTimerAsk(jarn, parseTimerAsk(said)!, said),
    // Shows the length that was set, not the time left, so moving the clock does not change it. 90
    // seconds without a label read ":90".
    running: () => store.live().map(({ label, durationMs }) => `${label ?? ''}:${durationMs / 1000}`),
  }
}

it.each([
  ['set a timer for 90 seconds', 'Timer set for 1 minute and 30 seconds.', [':90']],
  ['set a pasta timer for eight minutes', 'Timer set for 8 minutes: pasta.', ['pasta:480']],
  [
    'set a timer for 20 minutes to check the oven',
    'Timer set for 20 minutes to check the oven.',
    ['to check the oven:1200'],
  ],
  ['remind me in 5 minutes to call Robin', "I'll remind you in 5 minutes to call Robin.", ['call Robin:300']],
  [
    'remind me about the oven in 5 minutes',
    "I'll remind you in 5 minutes to remember the oven.",
    ['remember the oven:300'],
  ],
  ['remind me tomorrow at 9 to pay', 'I added “pay” to Reminders, due tomorrow at 9 AM.', []],
  ['how long is left on my timer', "You don't have a timer running.", []],
  ['cancel the timer', "You don't have a timer running.", []],
])('answers "%s"', async (said, line, timers) => {
  const { ask, running } = setUp()
  expect(await ask(said)).toMatchObject({ ok: true, line })
  expect(running()).toEqual(timers)
})

// "Last" means the timer set last, not the one due last. "Nine minute" finds the pasta timer by
// its length, as its label has no such words.
it.each([
  [
    'cancel the timer',
    'Canceled your 3 minute timer. You still have a 9 minute timer for pasta running.',
    ['pasta:540'],
  ],
  [
    'cancel the pasta timer',
    'Canceled your 9 minute timer for pasta. You still have a 3 minute timer running.',
    [':180'],
  ],
  [
    'stop the nine minute timer',
    'Canceled your 9 minute timer for pasta. You still have a 3 minute timer running.',
    [':180'],
  ],
  [
    'cancel the last timer',
    'Canceled your 3 minute timer. You still have a 9 minute timer for pasta running.',
    ['pasta:540'],
  ],
  ['cancel all my timers', 'Canceled two timers.', []],
  ['how long has the pasta got left?', '9 minutes left for pasta.', [':180', 'pasta:540']],
  [
    'start a timer for the tea, 4 minutes, and one for the eggs, 6 minutes',
    'Timer set for 4 minutes: the tea. Timer set for 6 minutes: the eggs.',
    [':180', 'the tea:240', 'the eggs:360', 'pasta:540'],
  ],
  [
    'cancel the egg timer',
    'You have no egg timer running. You have two timers. 2 minutes and 30 seconds left. 9 minutes left for pasta.',
    [':180', 'pasta:540'],
  ],
  [
    'how much time is left',
    'You have two timers. 2 minutes and 30 seconds left. 9 minutes left for pasta.',
    [':180', 'pasta:540'],
  ],
])('answers "%s" with two timers running', async (said, line, timers) => {
  const { ask, running } = setUp()
  await ask('set a pasta timer for 9 minutes')
  // Keeps the creation times apart. On a tie, sorting by createdAt would leave the order of
  // listTimers, and "last" could mean the pasta timer.
  vi.advanceTimersByTime(1)
  await ask('set a timer for 3 minutes')
  // Leaves 2 minutes and 30 seconds of the 3 minutes. Cancel lines still speak of the length that
  // was set.
  vi.advanceTimersByTime(30_000)
  expect(await ask(said)).toMatchObject({ ok: true, line })
  expect(running()).toEqual(timers)
})

it('reports a refused timer or reminder as a failure', async () => {
  const { ask } = setUp({ ok: false, error: 'reminders_off', spoken: 'Access is off.' })
  expect(await ask('set a timer for 25 hours')).toEqual({
    ok: false,
    line: 'I can keep a timer for up to 24 hours.',
  })
  // An error other than "no_helper" gives its spoken text as the answer, and no timer takes the
  // reminder's place.
  expect(await ask('remind me at 5pm to leave')).toEqual({ ok: false, line: 'Access is off.' })
})

it('uses a timer on a system without Reminders, and leaves what it cannot do to the agent loop', async () => {
  const { ask, running } = setUp({ ok: false, error: 'no_helper', spoken: '' })
  expect(await ask('how much time is left')).toBeNull()
  expect(await ask('how long does the milk have left')).toBeNull()
  // The timer tried instead would exceed 24 hours. Its refusal becomes null, not a spoken failure.
  expect(await ask('remind me on Monday to pay')).toBeNull()
  expect(await ask('remind me at 5pm to leave')).toEqual({
    ok: true,
    line: "I'll remind you at 5 PM to leave.",
  })
  // From 10 AM to 5 PM is 7 * 3600 = 25200 seconds.
  expect(running()).toEqual(['leave:25200'])
})

it('cancels its own reminders, and leaves those of the system to the agent loop', async () => {
  const { ask, running } = setUp()
  await ask('set a timer for 3 minutes')
  await ask('remind me in 5 minutes to call Robin')
  expect(await ask('cancel the reminder to pay')).toBeNull()
  expect(await ask('cancel my reminder')).toMatchObject({
    line: 'Canceled your 5 minute timer to call Robin. You still have a 3 minute timer running.',
  })
  // With no reminder left, the plain timer must not be canceled in its place.
  expect(await ask('cancel my reminder')).toBeNull()
  expect(running()).toEqual([':180'])
})
