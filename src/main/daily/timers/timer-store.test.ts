/*
 * Drives a real TimerStore with a real file in a temporary folder, under a fake clock. Advancing
 * the timers stands for time while Jarn runs; moving only the system time stands for sleep or a
 * changed clock. A second start on the same path stands for a restart, with dispose before it for
 * an orderly exit and without it for a kill. The tests mostly compare the list of labels and
 * reasons that onFire collected.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { TimerEntry } from '../../../shared/daily/timers/entry.ts'
import { tempStorage } from '../stored-file.testing.ts'
import { TimerStore } from './timer-store.ts'

const MINUTE = 60_000

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

/**
 * Stores started from one setUp share the file and the fired list, so a timer told by two of them
 * shows up twice.
 */
function setUp(onFire: (timer: TimerEntry) => void = () => {}) {
  const { storagePath, movedAside } = tempStorage()
  const fired: string[] = []
  function start() {
    const store = new TimerStore({
      storagePath,
      onFire(timer, reason) {
        // Recorded before the test's own callback runs, so a delivery that throws is still listed.
        // A timer without a label is written as "undefined".
        fired.push(`${timer.label} ${reason}`)
        onFire(timer)
      },
    })
    store.start()
    return store
  }
  return { movedAside, storagePath, fired, start }
}

/** Moves the wall clock while no timeout advances, as during sleep. */
const sleepFor = (ms: number) => vi.setSystemTime(Date.now() + ms)

// The duration is rounded before it is checked: 999.4 becomes 999 and is refused, 999.6 becomes
// 1000 and passes. Exactly 24 hours is still allowed.
it.each([
  [999.4, 'That timer is too short.'],
  [Number.NaN, 'That timer is too short.'],
  [999.6, undefined],
  [86_400_000, undefined],
  [86_400_001, 'I can keep a timer for up to 24 hours.'],
])('checks a duration of %d ms', (durationMs, error) => {
  expect(setUp().start().set({ durationMs })).toMatchObject(error ? { ok: false, error } : { ok: true })
})

it('refuses a 21st timer until one has fired', () => {
  const store = setUp().start()
  // The timers last 1 to 20 minutes, so after one minute just the first has fired and one place is
  // free.
  for (let count = 1; count <= 20; count++) store.set({ durationMs: count * MINUTE })
  expect(store.setQuick('5m')).toEqual({ ok: false, error: 'You already have 20 timers running.' })
  vi.advanceTimersByTime(MINUTE)
  expect(store.setQuick('5m').ok).toBe(true)
})

it('makes a reminder without words a plain timer', () => {
  const store = setUp().start()
  store.set({ durationMs: MINUTE, label: '  ', reminder: true })
  // Compares the keys because toEqual would overlook a label or reminder that is present but
  // undefined.
  expect(Object.keys(store.live()[0]!)).toEqual(['id', 'durationMs', 'createdAt', 'dueAt'])
})

it('cancels the timer that is due soonest, which then never fires', () => {
  const { start, fired } = setUp()
  const store = start()
  store.set({ durationMs: 9 * MINUTE, label: 'pasta' })
  store.set({ durationMs: 3 * MINUTE, label: 'tea' })
  const result = store.cancel()
  expect(result).toMatchObject({ canceled: [{ label: 'tea' }], remaining: [{ label: 'pasta' }] })
  // A canceled timer is neither live nor on the list of ended ones, so canceling it again finds
  // nothing.
  expect(store.cancel({ id: result.canceled[0]!.id }).canceled).toEqual([])
  vi.advanceTimersByTime(10 * MINUTE)
  expect(fired).toEqual(['pasta on-time'])
})

it('fires a timer that came due while closed once, and keeps the other running', () => {
  const { start, fired } = setUp()
  const first = start()
  first.set({ durationMs: MINUTE, label: 'tea' })
  first.set({ durationMs: 10 * MINUTE, label: 'pasta' })
  // Clears the timeouts, so that the closed store can't fire the tea itself during the next five
  // minutes.
  first.dispose()
  vi.advanceTimersByTime(5 * MINUTE)
  // This start tells of the tea, and dispose marks it as told in the file. The start after it
  // therefore stays silent.
  start().dispose()
  start()
  expect(fired).toEqual(['tea closed'])
  vi.advanceTimersByTime(5 * MINUTE)
  expect(fired).toEqual(['tea closed', 'pasta on-time'])
})

it('tells of a timer again when Jarn was killed before the notice was shown, and else only once', async () => {
  const { start, fired } = setUp()
  start().set({ durationMs: MINUTE, label: 'tea' })
  // Stops 200 ms after the firing, before the 1000 ms that a notice needs to count as shown. The
  // file then has no firedAt, so the next start tells again. The async form lets the store's
  // awaited delivery finish, since only then does it arm that second timeout.
  await vi.advanceTimersByTimeAsync(MINUTE + 200)
  const second = start()
  expect(fired).toEqual(['tea on-time', 'tea closed'])
  expect(second.live()).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  start()
  expect(fired).toHaveLength(2)
})

it.each<[string, (store: TimerStore, start: () => TimerStore) => unknown]>([
  ['while Jarn runs', () => {}],
  ['before the computer wakes', (store) => store.wake()],
  ['before a restart', (store, start) => [store.dispose(), start()]],
])('fires no later than its duration when the clock was set back %s', (_name, act) => {
  const { start, fired } = setUp()
  const store = start()
  store.set({ durationMs: MINUTE, label: 'tea' })
  // The clock now shows an hour earlier, so the due time seems 61 minutes away. A running timeout
  // doesn't notice. Waking and restarting arm the timer again, and there the due time is capped at
  // now plus the duration, which is one minute.
  sleepFor(-60 * MINUTE)
  act(store, start)
  vi.advanceTimersByTime(MINUTE)
  expect(fired).toEqual(['tea on-time'])
})

it.each([
  [undefined, ['undefined on-time']],
  ['bob', ['tea signed-out']],
])('while the account is %s, tells nobody what a timer of ada is for', (other, told) => {
  const { start, fired } = setUp()
  const store = start()
  store.setAccount('ada')
  store.set({ durationMs: MINUTE, label: 'tea' })
  store.setAccount(other)
  // With bob signed in, the timeout runs but the timer stays unfired until ada is back. With
  // nobody signed in it fires on time, stripped of its label.
  vi.advanceTimersByTime(2 * MINUTE)
  expect([store.live(), store.ended()]).toEqual([[], []])
  expect(fired).toEqual(other ? [] : told)
  store.setAccount('ada')
  // Her return fires the timer that was held back for bob, but doesn't repeat the one already
  // told.
  expect(fired).toEqual(told)
  expect(store.ended()).toMatchObject([{ label: 'tea' }])
})

it('says that a timer could not be saved', () => {
  const { start, storagePath } = setUp()
  const store = start()
  // A folder in the file's place makes the write fail. The timer is set all the same and runs from
  // memory.
  mkdirSync(storagePath)
  expect(store.set({ durationMs: MINUTE })).toMatchObject({ ok: true, isUnsaved: true })
})

it('counts the time asleep, also for a timer that is not yet due on waking', () => {
  const { start, fired } = setUp()
  const store = start()
  store.set({ durationMs: MINUTE, label: 'tea' })
  store.set({ durationMs: 10 * MINUTE, label: 'pasta' })
  // After 8 minutes the tea is overdue and the pasta has 2 left. Its old timeout would still wait
  // the full 10, so wake has to arm it again.
  sleepFor(8 * MINUTE)
  store.wake()
  expect(fired).toEqual(['tea asleep'])
  vi.advanceTimersByTime(2 * MINUTE)
  expect(fired).toEqual(['tea asleep', 'pasta on-time'])
})

it('fires the next timer after a delivery has thrown', () => {
  const { start, fired } = setUp(() => {
    throw new Error('no window')
  })
  const store = start()
  for (const label of ['one', 'two']) store.set({ durationMs: MINUTE, label })
  // Both timers are due at exactly this moment, which counts as due. The first delivery throws
  // inside the sweep and must not keep the second from its turn.
  sleepFor(MINUTE)
  store.wake()
  expect(fired).toEqual(['one asleep', 'two asleep'])
})

it('bounds the history in the file without dropping a live timer', () => {
  const { start, storagePath } = setUp()
  const store = start()
  store.set({ durationMs: 60 * MINUTE, label: 'long' })
  for (let count = 0; count < 40; count++) {
    store.set({ durationMs: 1000 })
    vi.advanceTimersByTime(1000)
  }
  // Of the 40 ended timers the latest 30 remain, and the live one is kept on top of that limit.
  expect(JSON.parse(readFileSync(storagePath, 'utf8')).timers).toHaveLength(31)
  expect(start().live()).toMatchObject([{ label: 'long' }])
})

it.each([
  ['cut short', '{"version":1,"timers":[{"id":"a"'],
  ['of a later version', '{"version":2,"timers":[]}'],
  ['without a list', '{"version":1,"timers":{}}'],
])('moves a file %s aside before the next save', (_name, content) => {
  const { start, storagePath, movedAside } = setUp()
  writeFileSync(storagePath, content)
  start().set({ durationMs: MINUTE })
  // The old content must survive unchanged, while the new timer is read back from a fresh file.
  expect(movedAside()).toEqual([content])
  expect(start().live()).toHaveLength(1)
})

it('drops only the malformed entries of the file', () => {
  const { start, storagePath } = setUp()
  // The one complete entry. The null and the copy whose dueAt is a string fail the check on their
  // own, without costing this one.
  const sound = { id: 'a', durationMs: MINUTE, createdAt: Date.now(), dueAt: Date.now() + MINUTE }
  writeFileSync(
    storagePath,
    JSON.stringify({ version: 1, timers: [null, { ...sound, dueAt: 'soon' }, sound] }),
  )
  expect(start().live()).toEqual([sound])
})

describe('the pomodoro', () => {
  it.each<[string, (store: TimerStore) => unknown, string]>([
    ['goes to a break when the focus ends on time', () => vi.advanceTimersByTime(25 * MINUTE), 'break'],
    ['ends after the break', () => vi.advanceTimersByTime(30 * MINUTE), 'idle'],
    ['goes to a break when the focus is skipped', (store) => store.pomodoro.skipPomodoroPhase(), 'break'],
    ['ends when its timer is canceled', (store) => store.cancel({ all: true }), 'idle'],
    ['replaces its timer when started again', (store) => store.pomodoro.startPomodoro(50), 'work'],
    ['ends when a new focus is refused', (store) => store.pomodoro.startPomodoro(5000), 'idle'],
    [
      'ends when the focus ran out during sleep',
      (store) => {
        // The focus ran out a minute ago, so wake fires it as "asleep", and only an "on-time" end
        // leads to a break.
        sleepFor(26 * MINUTE)
        store.wake()
      },
      'idle',
    ],
  ])('%s', (_name, act, phase) => {
    const store = setUp().start()
    // Neither argument is a positive number, so the defaults apply: 25 minutes of focus and a
    // 5-minute break, which together make up the 30 minutes above.
    store.pomodoro.startPomodoro(-1, 'x')
    act(store)
    expect(store.pomodoro.pomodoroState().phase).toBe(phase)
    // "idle" has no entry, so no live timer is expected. Comparing the full list also catches a
    // replaced timer that was left running.
    const labels = { work: ['Pomodoro focus'], break: ['Pomodoro break'] }[phase] ?? []
    expect(store.live().map(({ label }) => label)).toEqual(labels)
  })
})

it('lists a timer that has ended until the user closes it, also after a restart, but no phase of a pomodoro', () => {
  const { start } = setUp()
  const store = start()
  store.set({ durationMs: MINUTE, label: 'pasta' })
  // Focus and break last a minute each, so both have ended after two. The store closes them as
  // they fire, which leaves the pasta alone on the list.
  store.pomodoro.startPomodoro(1, 1)
  vi.advanceTimersByTime(2 * MINUTE)
  store.dispose()
  const restarted = start()
  expect(restarted.ended().map(({ label }) => label)).toEqual(['pasta'])
  // On an ended timer, cancel only marks it as closed by the user.
  restarted.cancel({ id: restarted.ended()[0]!.id })
  expect(restarted.ended()).toEqual([])
})
