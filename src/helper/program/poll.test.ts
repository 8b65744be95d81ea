import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startPoll } from './poll.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('looks at once when the pace changes, and from then on at the new one only', () => {
  const look = vi.fn()
  const looksIn = (ms: number) => {
    look.mockClear()
    vi.advanceTimersByTime(ms)
    return look.mock.calls.length
  }
  const setPace = startPoll(look, { closely: 100, rarely: 1000 })
  expect(looksIn(2500)).toBe(2)
  setPace('closely')
  expect(look).toHaveBeenCalledTimes(3)
  expect(looksIn(1000)).toBe(10)
  setPace('closely')
  setPace('rarely')
  expect(looksIn(2000)).toBe(2)
})
