/*
 * Tests the config cache against the practice service, with a clock that moves only when a test
 * moves it. The number of requests shows whether the cache asked the backend or answered from
 * memory. Passing one cache's store to a second one plays through a restart.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf, createTestStorage } from '../account/client.testing.ts'
import { createComputerConfigCache, parseServerComputerConfig } from './computer-config.ts'

const service = serviceForTests()
const PATH = '/functions/v1/desktop-computer-turn'
const NOTHING_KNOWN = { executor: null, claude: {} }
const SERVED = { executor: 'claude', claude: {} }

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

function createCache(store = createTestStorage()) {
  const clock = { now: 0 }
  const access = { ...configOf(service.port), getAccessToken: async () => null }
  return { cache: createComputerConfigCache({ ...access, store, now: () => clock.now }), clock, store }
}

const countRequests = async () => (await service.control.requests()).length

it('shares one fetch among callers, and restores the config after a restart', async () => {
  const { cache, clock, store } = createCache()
  expect(cache.get()).toEqual(NOTHING_KNOWN)
  // The second caller joins the fetch of the first, and the two calls further down find the config
  // fresh, so one request serves all four.
  expect(await Promise.all([cache.refresh(), cache.freshWithin(60_000)])).toEqual([SERVED, SERVED])
  expect(cache.edgeCaps()).toMatchObject({ frameRefs: true, maxBodyBytes: 25_000_000 })
  await cache.refresh()
  await cache.freshWithin(60_000)
  expect(await countRequests()).toBe(1)
  clock.now += 60 * 60_000
  await cache.refresh()
  expect(await countRequests()).toBe(2)

  const next = createCache(store).cache
  await next.ready
  // The config comes back from the store, but the capabilities are not stored. Until the backend
  // answers, the new cache knows none.
  expect([next.get(), next.fetched(), next.edgeCaps().frameRefs]).toEqual([SERVED, false, false])
})

it('keeps the config through an outage and asks again after a minute', async () => {
  const { cache, clock } = createCache()
  await cache.refresh()
  await service.control.begin({ path: PATH, answer: 503 })
  expect(await cache.refresh(true)).toEqual(SERVED)
  // The failure at time 0 puts the next fetch at 60 seconds, so nothing is sent at 59 and the
  // third request goes out at 60.
  clock.now += 59_000
  await cache.refresh()
  expect(await countRequests()).toBe(2)
  clock.now += 1000
  await cache.refresh()
  expect(await countRequests()).toBe(3)
})

it('waits for the config no longer than the caller’s limit', async () => {
  const { cache, clock } = createCache()
  await service.control.begin({ path: PATH, delayMs: 1000, answer: 503 })
  expect(await cache.freshWithin(20)).toEqual(NOTHING_KNOWN)
  // Joins the fetch that the call above stopped waiting for. Once it has failed, the next
  // freshWithin returns at once, which keeps the count at one.
  await cache.refresh(true)
  await cache.freshWithin(60_000)
  expect(await countRequests()).toBe(1)
  await service.control.end()
  clock.now += 30_000
  expect(await cache.freshWithin(60_000)).toEqual(SERVED)
})

// The first case nests its settings as an answer does, the second is bare like a stored config.
// 30.9 turns become 30, and both costs are out of range.
it.each([
  [{ computer: { executor: 'another', claude: { maxTurns: 30.9, maxCostUsd: -1, fallback: 'off' } } }],
  [{ executor: null, claude: { maxTurns: 30, maxCostUsd: 1e9, fallback: 'off' } }],
])('drops only the invalid settings of %j', (raw) => {
  expect(parseServerComputerConfig(raw)).toEqual({
    executor: null,
    claude: { maxTurns: 30, fallback: 'off' },
  })
})
