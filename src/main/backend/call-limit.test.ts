import { expect, it, vi } from 'vitest'
import { limitCall } from './call-limit.ts'

const TEN_MINUTES_MS = 600_000

it('ends a long call at its limit', () => {
  vi.useFakeTimers()
  const limit = limitCall(TEN_MINUTES_MS, new AbortController().signal)
  vi.advanceTimersByTime(TEN_MINUTES_MS - 1)
  expect(limit.endedBy()).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect([limit.endedBy(), limit.signal.reason.name]).toEqual(['timeout', 'TimeoutError'])
})

it('leaves no timer after a long call has ended', () => {
  vi.useFakeTimers()
  limitCall(TEN_MINUTES_MS).release()
  expect(vi.getTimerCount()).toBe(0)
})
