/*
 * Checks which value a time-limited wait settles with, whether its timeout callback runs, and how
 * its timer treats a stalled process.
 */
import { expect, test, vi } from 'vitest'
import { settledWithin } from './settled-within.ts'

const throwing = () => {
  throw new Error('no')
}

// The last column counts timeout calls: a failure or absent work gives the fallback without one.
test.each([
  ['resolves', async () => 'result', 'result', 0],
  ['rejects', () => Promise.reject(new Error('no')), 'fallback', 0],
  ['throws', throwing, 'fallback', 0],
  ['is absent', undefined, 'fallback', 0],
  ['never settles', new Promise<string>(() => {}), 'fallback', 1],
])('settles when the work %s', async (_what, work, expected, timeouts) => {
  const onTimeout = vi.fn()
  expect(await settledWithin(work, 1, 'fallback', onTimeout)).toBe(expected)
  expect(onTimeout).toHaveBeenCalledTimes(timeouts)
})

test('waits a moment longer after the process has stood still', async () => {
  const work = new Promise((resolve) => setTimeout(resolve, 50, 'result'))
  const settled = settledWithin(work, 1, 'fallback')
  // Blocks the event loop for 400 ms, so the 1 ms timer fires over 200 ms late and grants its
  // extension, in which the 50 ms work resolves.
  for (const end = performance.now() + 400; performance.now() < end; );
  expect(await settled).toBe('result')
})

test('does not keep the process alive while it waits', async () => {
  const timers = vi.spyOn(globalThis, 'setTimeout')
  const settled = settledWithin(Promise.resolve(1), 10_000, 2)
  // The first timer made is the timeout's, as it is set before the first await.
  expect(timers.mock.results[0]?.value.hasRef()).toBe(false)
  await settled
  timers.mockRestore()
})
