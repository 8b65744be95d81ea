import { expect, test, vi } from 'vitest'
import type { WindowList } from '../../../shared/ipc/windows.ts'
import { createDesktopInventory } from './desktop-inventory.ts'

const caps = { platform: 'darwin', supported: true, axTrusted: true, titles: true }
const list = (...apps: string[]) => ({ ok: true, windows: apps.map((app) => ({ app })), caps }) as WindowList
const failed = { ok: false, windows: [], caps: { ...caps, supported: false, reason: 'helper-failed' } }

function setUp() {
  const clock = { now: 1 }
  const listWindows = vi.fn(async () => list('Notes'))
  const browserWindows = vi.fn(async () => [])
  const runningAppsDetailed = vi.fn(async () => [{ name: 'Notes', pid: 1 }])
  const deps = { os: { name: 'darwin' as const }, listWindows, browserWindows, runningAppsDetailed }
  return { clock, ...deps, ...createDesktopInventory({ ...deps, now: () => clock.now }) }
}

test('shares one read among callers, and reads again after an invalidation', async () => {
  const { clock, listWindows, desktopInventory, invalidateInventory } = setUp()
  const [one, other] = await Promise.all([desktopInventory(), desktopInventory()])
  expect(other).toBe(one)
  expect(await desktopInventory()).toBe(one)
  const old = desktopInventory()
  invalidateInventory()
  listWindows.mockResolvedValue(list('Chat'))
  expect((await desktopInventory()).windows).toMatchObject([{ app: 'Chat' }])
  await old
  clock.now = 60_000
  await desktopInventory()
  expect(listWindows).toHaveBeenCalledTimes(3)
})

test('uses the last good windows for a while when reading fails', async () => {
  const { clock, listWindows, browserWindows, runningAppsDetailed, desktopInventory } = setUp()
  await desktopInventory()
  clock.now = 3000
  listWindows.mockResolvedValue(failed)
  browserWindows.mockRejectedValue(new Error('no'))
  runningAppsDetailed.mockResolvedValue([])
  const read = { windows: [{ app: 'Notes' }], browsers: [], apps: [], caps, capturedAt: 3000 }
  expect(await desktopInventory()).toEqual(read)
  await desktopInventory()
  expect(listWindows).toHaveBeenCalledTimes(3)

  clock.now = 60_000
  expect(await desktopInventory()).toMatchObject({ windows: [], caps: { reason: 'helper-failed' } })
  listWindows.mockRejectedValue(new Error('no'))
  expect(await desktopInventory()).toMatchObject({ windows: [], caps: { reason: 'inventory-unavailable' } })
})
