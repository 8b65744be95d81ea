/*
 * Walks one `InputReadiness` through a series of warm-ups on a fake clock, where each step depends
 * on the time and outcome left by the one before.
 */
import { expect, test } from 'vitest'
import { InputReadiness } from './input-readiness.ts'

test('rate-limits warm-ups, and warms up again at once after the last one died', () => {
  const facts = { now: 1000, allowed: true, front: false, starts: true, live: true, started: 0 }
  const readiness = new InputReadiness({
    allowed: () => facts.allowed,
    frontReady: () => facts.front,
    start: () => {
      facts.started++
      return facts.starts
    },
    live: () => facts.live,
    now: () => facts.now,
  })
  // Changes stay in `facts` for the later calls, so a step names only what differs.
  const prepare = (change: Partial<typeof facts>, intent: unknown = 'typing') => {
    Object.assign(facts, change)
    const { state, previousPrimeAgeMs } = readiness.prepare(intent)
    return [state, previousPrimeAgeMs]
  }
  expect(prepare({}, 'hover')).toEqual(['denied', -1])
  expect(prepare({ allowed: false })).toEqual(['denied', -1])
  expect(prepare({ allowed: true })).toEqual(['started', -1])
  expect(prepare({ now: 2000 }, 'ptt')).toEqual(['throttled', 1000])
  expect(prepare({ live: false, front: true })).toEqual(['warm', 1000])
  // At an age of exactly 5000 the limit no longer applies. The failed start still sets the time,
  // to 7000, so the clock going back to 6000 gives age 0.
  expect(prepare({ live: true, now: 7000, starts: false })).toEqual(['unavailable', 5000])
  // A warm-up that never started does not count as dead.
  expect(prepare({ live: false, now: 6000 })).toEqual(['throttled', 0])
  // The starts were at 1000, 2000 and 7000.
  expect(facts.started).toBe(3)
})
