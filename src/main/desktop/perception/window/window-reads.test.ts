/*
 * Checks which text `createWindowReads` gives out for the window in front, using one fake window.
 * `readText` feeds one set of rows to the fresh accessibility read and, if asked, another to the
 * live observation, so the result shows which source was used or that the text was withheld.
 */
import { expect, it } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { createWindowReads } from './window-reads.ts'

type Rows = Partial<GuideElement>[]

/** Returns the text of the window in front. Without `observed`, there is no live observation. */
async function readText({ app, bundle }: { app: string; bundle: string }, rows: Rows, observed?: Rows) {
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
      // Without a front app `storeText` has nothing to offer, so the text has to come from
      // `dumpText`.
      front: () => (observed ? { app, bundle } : null),
      read: () => ({ app, elements: observed, partial: false }),
      waitForComplete: async () => true,
    },
    apps: {
      isJarnApp: () => false,
      frontmostBrowserUrl: async () => '',
      getLastUserFrontmostApp: () => null,
      getFrontmostAppInfo: async () => ({ name: app, bundle }),
    },
    listWindows: async () => ({ windows: [window] }),
    elementsAtDetailed: async () => ({ elements: rows }),
  }
  const { prefetch } = createWindowReads(deps as unknown as Parameters<typeof createWindowReads>[0])
  return (await prefetch.text())?.text
}

// The app name is the same in all four cases, so only the bundle id can make the difference.
it.each([
  ['live observation', 'com.example.notes', true, 'Harbour gate'],
  ['live observation', 'com.apple.keychainaccess', true, undefined],
  ['fresh read', 'com.example.notes', false, 'Harbour gate'],
  ['fresh read', 'com.apple.keychainaccess', false, undefined],
])('judges the %s of an app with a localised name by its bundle id %s', async (_via, bundle, live, text) => {
  const rows = [{ tag: 'text', label: 'Harbour gate' }]
  expect(await readText({ app: 'Trousseaux', bundle }, rows, live ? rows : undefined)).toBe(text)
})

it.each([
  ['Notes', 'com.example.notes', 'Bread\nMilk'],
  ['Terminal', 'com.apple.Terminal', 'Bread Milk'],
])('reads an editor anew for its lines, but no terminal: %s', async (app, bundle, text) => {
  // The live value has a space where the fresh one has a line break, which reveals the source.
  const editor = (value: string) => [{ tag: 'textarea', label: '', value }]
  expect(await readText({ app, bundle }, editor('Bread\nMilk'), editor('Bread Milk'))).toContain(text)
})
