import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WatchedKey } from './back.ts'
import { pollKeys } from './poll-keys.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('looks rarely after an hour without a key, and often again from the next press on', () => {
  let held: WatchedKey[] = []
  const read = vi.fn(() => new Set(held))
  const changed = vi.fn()
  pollKeys(read, changed)
  vi.advanceTimersByTime(3_600_000)
  read.mockClear()
  vi.advanceTimersByTime(1000)
  expect(read.mock.calls.length).toBeLessThanOrEqual(20)
  // A quick tap.
  held = ['fn']
  vi.advanceTimersByTime(60)
  held = []
  vi.advanceTimersByTime(15)
  expect(changed.mock.calls).toEqual([
    ['fn', true],
    ['fn', false],
  ])
})
