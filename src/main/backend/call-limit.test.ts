/*
 * Checks with fake timers that a call counts as timed out exactly at its limit, not a millisecond
 * earlier, and that releasing it early leaves no timer pending.
 */
import { expect, it, vi } from 'vitest'
import { limitCall } from './call-limit.ts'

const LIMIT_MS = 90_000

it('ends a call at its limit', () => {
  vi.useFakeTimers()
  const limit = limitCall(LIMIT_MS, new AbortController().signal)
  vi.advanceTimersByTime(LIMIT_MS - 1)
  expect(limit.endedBy()).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect([limit.endedBy(), limit.signal.reason.name]).toEqual(['timeout', 'TimeoutError'])
})

it('leaves no timer after a call has ended', () => {
  vi.useFakeTimers()
  limitCall(LIMIT_MS).release()
  expect(vi.getTimerCount()).toBe(0)
})
