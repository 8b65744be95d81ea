/*
 * Checks when focus reads are answered from memory and when they reach the system. The store and
 * the system are separate fakes, so a test can make them disagree, and time moves just where a
 * test advances it. The read helper asks for the front and then the window, and returns the
 * queries that got through: an empty string means none, 'owner' means the window alone.
 */
import { beforeEach, expect, test } from 'vitest'
import { type DaemonFocusReads, FocusCache } from './focus-cache.ts'
import type { WindowOwner } from './focus-owner.ts'
import type { PerceptionFront } from './front-store.ts'
import type { AppRef } from './same-app.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const WINDOW = { pid: 7, windowId: 1 }

/** The store's state and the system's answers. */
let store: PerceptionFront | null
let system: { front: AppRef; owner: WindowOwner | null }
let asked: string[]
let now: number
let cache: FocusCache

function useCache(more: { enabled?: boolean; daemonReads?: DaemonFocusReads } = {}) {
  const { enabled = true, ...others } = more
  cache = new FocusCache({
    enabled: () => enabled,
    // Hands out a copy, so a test that edits the store's fields cannot alter an object the cache
    // has kept.
    store: () => store && { ...store },
    now: () => now,
    ...others,
  })
}

beforeEach(() => {
  // The last input is 500 ms old at time 1000, long enough ago for the first read's answers to
  // serve the next one.
  const stored = { app: 'Notes', bundle: '', pid: 7, lastInputAt: 500, inputAvailable: true, seq: 1 }
  store = stored
  system = { front: NOTES, owner: WINDOW }
  asked = []
  now = 1000
  useCache()
})

/** Performs a focus read and returns the queries that reached the system. */
async function read(during: Partial<Record<'front' | 'owner', () => void>> = {}): Promise<string> {
  asked = []
  const { frontmost, windowOwner } = cache.read({
    async frontmost() {
      asked.push('front')
      during.front?.()
      return system.front
    },
    async windowOwner() {
      asked.push('owner')
      during.owner?.()
      return system.owner
    },
  })
  const front = await frontmost()
  // Each answer is compared with the system's, so a remembered answer that is out of date fails
  // the test even when the list of queries is right.
  expect(front).toEqual(system.front)
  expect(await windowOwner(front)).toEqual(system.owner)
  return asked.join(' ')
}

/** Reads until the system has confirmed the store. */
async function warmUp() {
  await read()
  now += 50
  expect(await read()).toBe('')
}

test('queries the system once, and not again while nothing happens', async () => {
  expect(await read()).toBe('front owner')
  now += 50
  expect(await read()).toBe('')
  expect(cache.stats()).toMatchObject({ frontHits: 1, frontSpawns: 1, ownerHits: 1, ownerSpawns: 1 })
  // The window was read at 1000 and is now exactly maxAge old, which still serves. One millisecond
  // more and it is asked for again, while the front is not.
  now += cache.maxAge - 50
  expect(await read()).toBe('')
  now += 1
  expect(await read()).toBe('owner')
  expect(cache.stats().misses).toMatchObject({ cold: 2, aged: 1, action: 0 })

  cache.reset()
  expect(await read()).toBe('front owner')
  expect(cache.stats()).toMatchObject({ frontHits: 0, frontSpawns: 1, misses: { aged: 0 } })
})

test('queries the system after a key press until the front has settled', async () => {
  await warmUp()
  // The reads below come 60, 360, 660 and 710 ms after this key press. The one at 660 ms still
  // asks, as the answers taken at 360 ms came too early to rely on, and its own answers then serve
  // the last read.
  store!.lastInputAt = 1040
  now += 50
  expect(await read()).toBe('front owner')
  now += 300
  expect(await read()).toBe('front owner')
  now += 300
  expect(await read()).toBe('front owner')
  now += 50
  expect(await read()).toBe('')
})

test('invalidates after an action, also one during a read', async () => {
  await warmUp()
  cache.noteAction()
  expect(await read()).toBe('front owner')
  now += 50
  expect(await read()).toBe('')
  cache.invalidate()
  expect(await read({ owner: () => cache.noteAction() })).toBe('front owner')
  now += 50
  expect(await read({ front: () => cache.noteAction() })).toBe('front owner')
  now += 50
  // The action came during the front query, before the window was asked for. The window's answer
  // is therefore newer than the action and serves, while the front must be asked for again.
  expect(await read()).toBe('front')
})

test('does not trust a store that lags behind the system', async () => {
  await warmUp()
  cache.invalidate()
  // The store still says Notes while the system says Chat, so nothing is remembered until the
  // store has caught up.
  system = { front: { name: 'Chat', bundle: 'chat' }, owner: { pid: 8, windowId: 2 } }
  expect(await read()).toBe('front owner')
  now += 50
  expect(await read()).toBe('front owner')
  store = { ...store!, app: 'Chat', pid: 8 }
  now += 50
  await read()
  now += 50
  expect(await read()).toBe('')
})

test('queries the system about a newly fronted app until its bundle is known', async () => {
  await warmUp()
  system = { front: { name: 'Tool', bundle: '' }, owner: { pid: 8, windowId: 2 } }
  store = { ...store!, app: 'Tool', pid: 8 }
  now += 50
  expect(await read()).toBe('front owner')
  expect(cache.stats().misses['unknown-app']).toBe(1)
  now += 50
  expect(await read()).toBe('')
})

test('uses the daemon for both reads without input events, and accepts its “no window”', async () => {
  const daemonReads = { frontmost: async () => NOTES, windowOwner: async () => system.owner }
  useCache({ daemonReads })
  store!.inputAvailable = false
  expect(await read()).toBe('')
  // Null is a valid answer and stays with the daemon, whereas undefined or a rejected read, as
  // below, sends the query to the system.
  system.owner = null
  expect(await read()).toBe('')
  useCache({
    daemonReads: { frontmost: () => Promise.reject(new Error('gone')), windowOwner: async () => undefined },
  })
  expect(await read()).toBe('front owner')
})

test('queries the system each time when off or without a store', async () => {
  useCache({ enabled: false })
  // Repeated reads are needed, since a single first read would reach the system with a working
  // cache too.
  for (let each = 0; each < 3; each++) expect(await read()).toBe('front owner')
  useCache()
  store = null
  for (let each = 0; each < 3; each++) expect(await read()).toBe('front owner')
})
