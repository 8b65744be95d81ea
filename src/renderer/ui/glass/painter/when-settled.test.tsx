/*
 * Runs the pacing on fake timers, so the moments of two pictures can be compared exactly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { noteMovement, whenSettled } from './when-settled.ts'

beforeEach(() => vi.useFakeTimers({ now: 1000 }))
afterEach(() => vi.useRealTimers())

it('waits until the page has been still, and takes one picture after the other', () => {
  const taken: string[] = []
  const start = performance.now()
  const take = (name: string) => () => taken.push(`${name} ${Math.round(performance.now() - start)}`)
  noteMovement()
  whenSettled(() => {}, take('a'))
  whenSettled(() => {}, take('b'))
  vi.advanceTimersByTime(100)
  // Both first checks come at 120, find movement at 100 and wait until 220; the second then waits
  // 50 more.
  noteMovement()
  vi.advanceTimersByTime(1000)
  expect(taken).toEqual(['a 220', 'b 270'])
})
