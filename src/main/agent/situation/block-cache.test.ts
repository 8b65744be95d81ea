/*
 * Checks the block cache with a settable clock, switch and build function, so that age, failure
 * and reset are tested without waiting. A `get` can itself start a rebuild, which a later
 * `refresh` then joins.
 */
import { expect, it, vi } from 'vitest'
import { createBlockCache } from './block-cache.ts'

function setUp() {
  const state = { on: true, now: 0 }
  const build = vi.fn(async () => 'first')
  return {
    state,
    build,
    cache: createBlockCache({ ttlMs: 100, on: () => state.on, now: () => state.now, build }),
  }
}

it('returns the old block while it is rebuilt and after a failed rebuild, and none while it is off', async () => {
  const { state, build, cache } = setUp()
  expect(cache.get()).toBeNull()
  await cache.refresh()
  expect([cache.get(), build.mock.calls.length]).toEqual(['first', 1])
  // The block dates from 0, so 101 is just past its 100 ms. The `get` after the failed rebuild
  // therefore starts the one that gives `second`.
  state.now = 101
  build.mockRejectedValueOnce(new Error('locked')).mockResolvedValue('second')
  await cache.refresh()
  expect(cache.get()).toBe('first')
  await cache.refresh()
  expect(cache.get()).toBe('second')
  state.on = false
  expect(cache.get()).toBeNull()
})

it('drops the result of a rebuild that began before a reset', async () => {
  const { build, cache } = setUp()
  const late = Promise.withResolvers<string>()
  build.mockReturnValueOnce(late.promise)
  const old = cache.refresh()
  cache.reset()
  await cache.refresh()
  late.resolve('of the last account')
  await old
  expect(cache.get()).toBe('first')
})
