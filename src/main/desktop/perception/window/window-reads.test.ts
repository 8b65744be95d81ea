import { expect, it } from 'vitest'
import { createWindowReads } from './window-reads.ts'

it.each([
  ['live observation', 'com.example.notes', true, 'Harbour gate'],
  ['live observation', 'com.apple.keychainaccess', true, undefined],
  ['fresh read', 'com.example.notes', false, 'Harbour gate'],
  ['fresh read', 'com.apple.keychainaccess', false, undefined],
])('judges the %s of an app with a localised name by its bundle id %s', async (_via, bundle, live, text) => {
  const app = 'Trousseaux'
  const elements = [{ tag: 'text', label: 'Harbour gate' }]
  const window = {
    app,
    bundle,
    pid: 7,
    id: 1,
    title: 'Tout',
    onScreen: true,
    x: 0,
    y: 0,
    z: 0,
    w: 400,
    h: 300,
  }
  const deps = {
    live: {
      front: () => (live ? { app, bundle } : null),
      read: () => ({ app, elements, partial: false }),
      waitForComplete: async () => true,
    },
    apps: {
      isJarnApp: () => false,
      frontmostBrowserUrl: async () => '',
      getLastUserFrontmostApp: () => null,
      getFrontmostAppInfo: async () => ({ name: app, bundle }),
    },
    listWindows: async () => ({ windows: [window] }),
    elementsAtDetailed: async () => ({ elements }),
  }
  const { prefetch } = createWindowReads(deps as unknown as Parameters<typeof createWindowReads>[0])
  expect((await prefetch.text())?.text).toBe(text)
})
