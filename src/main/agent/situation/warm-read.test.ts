/*
 * Drives the cached reader with fake timers through a failure, a shared read, a changed signature,
 * old age and rest.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createWarmRead } from './warm-read.ts'

it('reads again only after a change, a failure or the maximum age, and rests when nobody asks', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let signature = 'a'
  const read = vi.fn(async () => signature).mockRejectedValueOnce(new Error('no answer'))
  const warm = createWarmRead({
    read,
    signature: async () => signature,
    maxAgeMs: 500,
    refreshMs: 100,
    restAfterMs: 2000,
  })
  // The first read fails and gives null, the two simultaneous calls share the second, and the last
  // call finds its value kept.
  expect([await warm.get(), ...(await Promise.all([warm.get(), warm.get()])), await warm.get()]).toEqual([
    null,
    'a',
    'a',
    'a',
  ])
  expect(read).toHaveBeenCalledTimes(2)

  warm.start()
  signature = 'b'
  await vi.advanceTimersByTimeAsync(300)
  expect(read).toHaveBeenCalledTimes(3)
  expect(await warm.get()).toBe('b')
  expect(read).toHaveBeenCalledTimes(3)
  // The value was read at 100 ms and is now 700 ms old, over the limit of 500.
  await vi.advanceTimersByTimeAsync(500)
  await warm.get()
  expect(read).toHaveBeenCalledTimes(4)
  await vi.advanceTimersByTimeAsync(1900)
  expect(vi.getTimerCount()).toBe(1)
  await vi.advanceTimersByTimeAsync(100)
  expect(vi.getTimerCount()).toBe(0)
})
