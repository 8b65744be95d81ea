/*
 * Tests the quick fetcher's cache, its refusals and failure reasons, and the timing of the
 * warm-up. Replies are stubs and time is a number that the tests set, so lifetimes of minutes and
 * hours pass at once. Only the test of the stored cache touches the disk, in a temporary folder of
 * its own.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { GEOCODING_HOST } from '../../../shared/asks/geocoding-host.ts'
import { MAX_ENTRIES, PERSIST_MIN_TTL_MS, QuickFetcher } from './fetcher.ts'
import { createQuickWarmUp, QUICK_HOST_BACKOFF_MS, QUICK_WARM_MIN_GAP_MS } from './warm-up.ts'

const MINUTE = 60_000
const at = (path: string | number) => `https://${GEOCODING_HOST}/${path}`

/**
 * The clock is an object, so a test can move the time after the fetcher has been built.
 */
function fetcherWith(
  reply: typeof fetch = async () => Response.json({}),
  cachePath?: string,
  clock = { now: 0 },
) {
  const fetcher = new QuickFetcher({ fetch: reply, now: () => clock.now, cachePath })
  // This sends a real request through the fetcher: a miss with a lifetime also stores a new
  // answer, which later checks then see.
  async function isCached(path: string | number, ttlMs?: number) {
    const result = await fetcher.fetchJson({ url: at(path), ttlMs })
    return result.ok && result.cached
  }
  return { fetcher, clock, isCached }
}

it('serves an answer only within both its own lifetime and the one asked for', async () => {
  const { clock, isCached } = fetcherWith()
  // The first call gives no lifetime and so stores nothing, which is why the second one misses as
  // well.
  expect([await isCached('a'), await isCached('a', 10 * MINUTE)]).toEqual([false, false])
  clock.now = 5 * MINUTE
  expect([await isCached('a', 6 * MINUTE), await isCached('a'), await isCached('a', 3 * MINUTE)]).toEqual([
    true,
    false,
    false,
  ])
  clock.now = 9 * MINUTE
  // The miss with 3 minutes, at minute 5, replaced the entry. It is now 4 minutes old, past its
  // own lifetime of 3, although the caller would accept 60.
  expect(await isCached('a', 60 * MINUTE)).toBe(false)
})

it('drops the least recently used answer, and counts a hit as a use', async () => {
  const { isCached } = fetcherWith()
  // Keys 0 to 199 fill the cache. Asking for 0 again makes 1 the oldest, so the extra path pushes
  // out 1.
  for (const path of [...Array(MAX_ENTRIES).keys(), 0, 'one more']) await isCached(path, MINUTE)
  expect([await isCached(0, MINUTE), await isCached(1, MINUTE)]).toEqual([true, false])
})

it('keeps long-lived answers for the next launch', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quick-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const launch = (now: number) => fetcherWith(undefined, join(folder, 'cache.json'), { now })
  const first = launch(0)
  await first.isCached('short', MINUTE)
  await first.isCached('long', PERSIST_MIN_TTL_MS)
  const { isCached } = launch(1)
  expect([await isCached('short', MINUTE), await isCached('long', MINUTE)]).toEqual([false, true])
  // The long answer was stored at 0, so one millisecond after its lifetime it is dropped while
  // loading.
  expect(launch(PERSIST_MIN_TTL_MS + 1).fetcher.isEmpty).toBe(true)
})

// The listed host appears in each of the middle rows, but as a prefix, a user name, with another
// port or over plain http. The path of 2000 characters makes the whole address too long.
it.each([
  ['https://elsewhere.org/', 'host-not-allowed'],
  [`https://${GEOCODING_HOST}.elsewhere.org/`, 'host-not-allowed'],
  [`https://${GEOCODING_HOST}@elsewhere.org/`, 'host-not-allowed'],
  [`https://${GEOCODING_HOST}:8443/`, 'host-not-allowed'],
  [`http://${GEOCODING_HOST}/`, 'host-not-allowed'],
  [at('x'.repeat(2000)), 'bad-request'],
  [undefined, 'bad-request'],
])('sends nothing for address %#', async (url, reason) => {
  const send = vi.fn()
  expect(await fetcherWith(send).fetcher.fetchJson({ url })).toMatchObject({ ok: false, reason })
  expect(send).not.toHaveBeenCalled()
})

// The timeout row shows the lower limit at work: 100 ms is asked for, and 500 ms is reported.
it.each<[typeof fetch, object]>([
  [async () => new Response('{}', { status: 404 }), { reason: 'http', detail: '404' }],
  [async () => new Response('null'), { reason: 'bad-response' }],
  [async () => new Response('<html>'), { reason: 'network' }],
  [
    (_url, init) => new Promise((_, reject) => init?.signal?.addEventListener('abort', reject)),
    { reason: 'timeout', detail: '500ms' },
  ],
])('reports failure %#', async (reply, expected) => {
  expect(await fetcherWith(reply).fetcher.fetchJson({ url: at('a'), timeoutMs: 100 })).toMatchObject(expected)
})

it('warms at most once in the gap, and leaves a failed host alone for its back-off', async () => {
  let now = 0
  const log = vi.fn()
  const network = { fetch: () => Promise.reject(new Error('refused')), lookup: async () => [] }
  const { warmQuickHosts } = createQuickWarmUp({ network, skipReason: () => undefined, now: () => now, log })
  expect([warmQuickHosts('a'), warmQuickHosts('b')]).toEqual([true, false])
  // The back-off counts from the moment the failure is noted, so the clock must stay at 0 until
  // then.
  await soon(() => log.mock.calls.join()).toContain('failed=refused')
  now = QUICK_WARM_MIN_GAP_MS
  // The gap of 10 minutes has passed, but the only host is still in its back-off of 30.
  expect(warmQuickHosts('c')).toBe(false)
  now = QUICK_HOST_BACKOFF_MS
  expect(warmQuickHosts('d')).toBe(true)
})
