/*
 * Runs the toast countdowns on a fake clock, and checks what time is left after pauses, updates
 * and a refused expiry. `start` uses up 2000 of 5000 ms, so each test begins with 3000 left.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createToastTimers } from './countdowns.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const toast = { id: 'a', version: 1, duration: 5000, held: false }
const queued = new Set(['a'])

function start(expire: (id: string) => unknown = () => true) {
  const expired = vi.fn(expire)
  // Read after the fake timers are installed, so this clock advances together with the timeouts.
  const timers = createToastTimers(expired, Date.now)
  timers.update([toast], queued)
  vi.advanceTimersByTime(2000)
  return { timers, expired }
}

it('keeps the time that is left while anything pauses it', () => {
  const { timers, expired } = start()
  timers.pause('item-hover')
  timers.pause('focus-in')
  vi.advanceTimersByTime(60_000)
  timers.resume('item-hover')
  vi.advanceTimersByTime(60_000)
  expect(timers.remaining('a')).toBe(3000)
  timers.resume('focus-in')
  vi.advanceTimersByTime(2999)
  expect(expired).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(expired).toHaveBeenCalledTimes(1)
})

// A countdown keeps its 3000 ms as long as its id is queued and its version stays the same.
// Otherwise a new one starts with 5000.
it.each([
  { name: 'is pushed off the screen', next: [], ids: queued, left: 3000 },
  { name: 'has a running action', next: [{ ...toast, held: true }], ids: queued, left: 3000 },
  { name: 'gets new content', next: [{ ...toast, version: 2 }], ids: queued, left: 5000 },
  { name: 'was closed and posted again', next: [], ids: new Set<string>(), left: 5000 },
])('gives a toast that $name $left ms', ({ next, ids, left }) => {
  const { timers } = start()
  timers.update(next, ids)
  timers.update([{ ...toast, version: next[0]?.version ?? 1 }], queued)
  expect(timers.remaining('a')).toBe(left)
})

it('starts a full period again when the expiry is refused', () => {
  const { timers, expired } = start(() => false)
  vi.advanceTimersByTime(3000)
  expect(expired).toHaveBeenCalledTimes(1)
  // The new period starts at the moment of the refusal, so none of it is used yet.
  expect(timers.remaining('a')).toBe(5000)
})
