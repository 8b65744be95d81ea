/*
 * Feeds one LinkLatency of capacity 4 step by step and checks its median along the way.
 */
import { expect, test } from 'vitest'
import { LinkLatency } from './link-latency.ts'

test('measures the latency that the link adds to the backend’s time', () => {
  const link = new LinkLatency(4)
  link.recordTimeout(3000)
  link.record(900, null)
  link.record(Number.NaN, 100)
  link.record(1100, 1000)
  expect(link.overheadP50()).toBeUndefined()
  link.record(500, 600)
  expect(link.overheadP50()).toBe(100)
  link.recordTimeout(3000)
  // The backend's median of 600 and 1000 is 1000, so 2000 joins 0, 100 and 3000.
  expect(link.overheadP50()).toBe(2000)
  link.record(1300, 1000)
  // The fifth sample pushes out the 3000, leaving 0, 100, 300 and 2000.
  expect(link.overheadP50()).toBe(300)
  link.reset()
  expect(link.overheadP50()).toBeUndefined()
})
