/*
 * Runs the snapshot cache on a fake clock. One test walks scripted reads through success, failure
 * and slowness; the other settles two reads in the wrong order.
 */
import { expect, it, vi } from 'vitest'
import { pause } from '../../../shared/util/pause.ts'
import { fakeClockForTests } from '../loop/turn/loop.testing.ts'
import { createSnapshot } from './snapshot.ts'

fakeClockForTests()

it('waits for a read only as long as no older value can stand in', async () => {
  const reads = [
    () => pause(500).then(() => 'first'),
    () => Promise.reject(new Error('failed')),
    () => pause(500).then(() => 'late'),
  ]
  const snapshot = createSnapshot(() => reads.shift()!(), {
    freshMs: 1000,
    maxAgeMs: 10_000,
    now: () => Date.now(),
  })
  // Two calls at once must share one read. Equal values collapse in the set, and the number that
  // follows is how many reads are still unused.
  async function getAfter(ms: number) {
    await vi.advanceTimersByTimeAsync(ms)
    const values = Promise.all([snapshot.get(50), snapshot.get(50)])
    await vi.advanceTimersByTimeAsync(500)
    return [...new Set(await values), reads.length]
  }
  expect(await getAfter(0)).toEqual(['first', 2])
  expect(await getAfter(0)).toEqual(['first', 2])
  // The value is now 3000 ms old: past `freshMs` but within `maxAgeMs`, so it covers for the
  // rejected read.
  expect(await getAfter(2000)).toEqual(['first', 1])
  expect(await getAfter(0)).toEqual(['first', 0])
  expect(await getAfter(0)).toEqual(['late', 0])
})

it('drops a read that began before the desktop changed', async () => {
  const reads = [Promise.withResolvers<string>(), Promise.withResolvers<string>()]
  let started = 0
  const snapshot = createSnapshot(() => reads[started++]!.promise, { freshMs: 1000, maxAgeMs: 1000 })
  snapshot.refresh()
  snapshot.invalidate()
  // A cap of 0 does not cut this wait short, because invalidating left no older value to return.
  const asked = snapshot.get(0)
  reads[1]!.resolve('new')
  expect(await asked).toBe('new')
  reads[0]!.resolve('old')
  await vi.advanceTimersByTimeAsync(0)
  expect(snapshot.latest()).toBe('new')
})
