/*
 * Checks the reader of the front app against stubbed system calls: where it finds the process id,
 * and that asking for the name alone returns nothing further.
 */
import { expect, it } from 'vitest'
import { createFrontReader, type FrontDeps } from './front.ts'

it('takes the process id from the window of an app that the list of apps does not have yet', async () => {
  const window = { id: 43, pid: 7, app: 'Safari', title: 'Ferries', onScreen: true, z: 0, w: 800, h: 600 }
  const frontNow = createFrontReader({
    os: { name: 'darwin' },
    getFrontmostAppInfo: async () => ({ name: 'Safari', bundle: 'com.apple.Safari' }),
    isJarnApp: () => false,
    frontmostBrowserUrl: async () => '',
    // The app list holds only Finder, so process id 7 can come only from Safari's window.
    desktopInventory: async () => ({ apps: [{ name: 'Finder', pid: 1 }], windows: [window], browsers: [] }),
  } as unknown as FrontDeps)
  expect(await frontNow({ user: true })).toMatchObject({ app: 'Safari', pid: 7, windowId: 43 })
})

it('reads no address when only the name is wanted', async () => {
  const frontNow = createFrontReader({
    os: { name: 'darwin' },
    getFrontmostAppInfo: async () => ({ name: 'Safari', bundle: 'com.apple.Safari' }),
    // The stubs for the browser address and the inventory are left out, as this path should need
    // neither.
    isJarnApp: () => false,
  } as unknown as FrontDeps)
  expect(await frontNow({ user: true, nameOnly: true })).toEqual({
    app: 'Safari',
    bundle: 'com.apple.Safari',
  })
})
