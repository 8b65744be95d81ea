/*
 * Runs a one-minute poll on a fake clock; each stretch starts from the time and the last step that
 * the previous stretch left.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createPoll, slowerWhileAway } from './poll.ts'

const MINUTE_MS = 60_000

it('polls rarely while the user is away, and within a second of their return', () => {
  vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  let idleSeconds = 0
  const step = vi.fn()
  const poll = createPoll(
    slowerWhileAway({ idleSeconds: () => idleSeconds }, MINUTE_MS, 10 * MINUTE_MS),
    step,
  )
  function stepsWithin(ms: number): number {
    step.mockClear()
    vi.advanceTimersByTime(ms)
    return step.mock.calls.length
  }
  poll.start()
  expect(stepsWithin(5.5 * MINUTE_MS)).toBe(5)
  idleSeconds = 600
  // The last step was at minute 5, so the next ones fall at 15, 25 and 35.
  expect(stepsWithin(30 * MINUTE_MS)).toBe(3)
  expect(stepsWithin(5 * MINUTE_MS)).toBe(0)
  idleSeconds = 0
  expect(stepsWithin(1010)).toBe(1)
  // The poll compares absolute distance, so a clock set back makes it due at the next tick.
  vi.setSystemTime(Date.now() - 1000 * MINUTE_MS)
  expect(stepsWithin(5 * MINUTE_MS)).toBeGreaterThanOrEqual(5)
  poll.stop()
  expect(stepsWithin(10 * MINUTE_MS)).toBe(0)
})
