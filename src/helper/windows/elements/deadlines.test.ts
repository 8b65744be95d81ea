/*
 * Drives `createDeadlines` with promises that the test settles by hand and waits of 1 ms, so that
 * three reads are still running when the limit and the joining are checked.
 */
import { expect, test } from 'vitest'
import { createDeadlines } from './deadlines.ts'

test('stops waiting for hung programs, joins a read that still runs, and limits how many do', async () => {
  const within = createDeadlines()
  const answers = [1, 2, 3, 4].map(() => Promise.withResolvers<string>())
  const ask = (window: number) => within(`window ${window}`, 1, () => answers[window]!.promise)
  expect(await Promise.all([ask(0), ask(1), ask(2)])).toEqual([undefined, undefined, undefined])

  // Settled in advance, yet the next call gets undefined: three reads still run, so its work isn't
  // even started.
  answers[3]!.resolve('never asked')
  expect(await ask(3)).toBeUndefined()
  const joined = within('window 0', 60_000, async () => 'a second read')
  answers[0]!.resolve('the first read')
  expect(await joined).toBe('the first read')
  // The end of the first read has freed a place.
  expect(await ask(3)).toBe('never asked')
})
