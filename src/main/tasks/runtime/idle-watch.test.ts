/*
 * Runs the idle watch on a fake clock, to check when callbacks are due and that one timer serves
 * them all.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createIdleWatch } from './idle-watch.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('calls each callback once, when its own time is over, with one timer for all', () => {
  const idle = createIdleWatch(1000)
  const called: string[] = []
  const [first, second, third] = ['first', 'second', 'third'].map((name) => () => void called.push(name))
  idle.renew(first!)
  vi.advanceTimersByTime(400)
  idle.renew(second!)
  idle.renew(third!)
  expect(vi.getTimerCount()).toBe(1)
  vi.advanceTimersByTime(500)
  // At 900 ms the first moves from 1000 to 1900, and the second stays due at 1400. The timer that
  // was set for 1000 finds nothing due and is set anew, so by 1600 only the second was called.
  idle.renew(first!)
  idle.forget(third!)
  vi.advanceTimersByTime(700)
  expect(called).toEqual(['second'])
  vi.advanceTimersByTime(5000)
  expect(called).toEqual(['second', 'first'])
  expect(vi.getTimerCount()).toBe(0)
})

it('calls a callback again that renews itself', () => {
  const idle = createIdleWatch(1000)
  const onIdle = vi.fn(() => {
    if (onIdle.mock.calls.length < 3) idle.renew(onIdle)
  })
  idle.renew(onIdle)
  vi.advanceTimersByTime(10_000)
  expect(onIdle).toHaveBeenCalledTimes(3)
})
