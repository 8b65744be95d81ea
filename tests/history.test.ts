import { beforeAll, expect, it } from 'vitest'
import type { SavedWorkspace } from '../src/shared/workspaces/workspaces.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const keys = (keys: string) => jarn.person.call('pressKeys', { keys })
const FOCUSED = `(() => {
  const { ariaLabel, innerText, title } = document.activeElement
  return (ariaLabel || innerText || title || '').replace(/\\s+/g, ' ').trim()
})()`

/** Moves the focus with Tab until it is on the control whose name begins so. */
async function tabTo(name: string): Promise<void> {
  for (let presses = 0; presses < 60; presses++) {
    await keys('tab')
    if ((await jarn.run<string>('island.html', FOCUSED)).startsWith(name)) return
  }
  throw new Error(`Tab does not reach "${name}".`)
}

async function press(...names: string[]): Promise<void> {
  for (const name of names) {
    await tabTo(name)
    await keys('enter')
  }
}

async function openPage(name: string): Promise<void> {
  await jarn.summon()
  if (await jarn.run('island.html', `document.querySelector('.notch[data-mode=answer]') !== null`)) {
    await keys('escape')
    await jarn.summon()
  }
  await press('Live agents', name)
}

async function ask(words: string): Promise<void> {
  await jarn.ask(words)
  await jarn.untilEnded(words)
}

const workspaces = () => JSON.parse(jarn.read('workspaces.json')).workspaces as SavedWorkspace[]

beforeAll(() => jarn.signIn())

it('lists past asks with their apps and the receipt, and deletes them for good', async () => {
  await ask('open Notes')
  await ask('open Files')
  await openPage('History')
  await soon(jarn.island).toMatch(/Today.*open Files.*open Notes/s)
  const tiles = `[...document.querySelectorAll('li[data-open] [role=img]')].map(({ title }) => title)`
  await soon(() => jarn.run('island.html', tiles)).toEqual(['Files', 'Notes'])
  await press('open Files', 'Receipt of the last ask')
  await soon(jarn.island).toContain('1 step verified')

  await press('Clear history')
  await soon(jarn.island).toContain('Delete the whole history')
  await press('Delete all')
  await soon(jarn.island).toContain('No history yet')
  await keys('escape')
  await ask('open Chat')
  await openPage('History')
  await soon(jarn.island).toContain('open Chat')
  expect(await jarn.island()).not.toMatch(/open (?:Notes|Files)/)
})

it('renames a workspace without its browser, and opens the rest', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  for (const name of ['Browser', 'Notes']) await jarn.person.call('openApp', { name })
  await openPage('Workspaces')
  await press('Save what is open now')
  // Return saves once the open apps are listed.
  await soon(jarn.island).toContain('Browser')
  await jarn.person.call('typeText', { text: 'Shop' })
  await keys('enter')
  await soon(jarn.island).toContain('1 workspace')
  expect(workspaces()[0]!.apps.map(({ name }) => name)).toContain('Browser')

  await press('Shop', 'Edit')
  await keys('cmd+a')
  await jarn.person.call('typeText', { text: 'Back to school' })
  await press('Remove Browser', 'Save')
  await soon(() => workspaces()[0]!.name).toBe('Back to school')
  expect(workspaces()[0]!.apps.map(({ name }) => name)).not.toContain('Browser')

  for (const name of ['Browser', 'Notes']) {
    await jarn.person.call('openApp', { name })
    await keys('cmd+q')
  }
  await openPage('Workspaces')
  await press('Open Back to school')
  await soon(jarn.island).toContain('Your Back to school workspace is back')
  const titles = `[...document.querySelectorAll('[data-app]')].map(({ dataset }) => dataset.app)`
  await soon(() => jarn.onScreen(titles)).toContain('Notes')
  expect(await jarn.onScreen(titles)).not.toContain('Browser')
})
