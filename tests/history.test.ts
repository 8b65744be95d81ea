import { beforeAll, expect, it } from 'vitest'
import type { SavedWorkspace } from '../src/shared/workspaces/workspaces.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { keys, tabTo, openPage } = panelKeys(jarn)

async function press(...names: string[]): Promise<void> {
  for (const name of names) {
    await tabTo(name)
    await keys('enter')
  }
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
  await openPage('History', 'open Files')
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
  await openPage('History', 'open Chat')
  expect(await jarn.island()).not.toMatch(/open (?:Notes|Files)/)
})

it('renames a workspace without its browser, and opens the rest', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  const openApps = () =>
    jarn.onScreen<string[]>(`[...document.querySelectorAll('[data-app]')].map(({ dataset }) => dataset.app)`)
  for (const name of ['Browser', 'Notes']) {
    await jarn.person.call('openApp', { name })
    await soon(openApps).toContain(name)
  }
  await openPage('Workspaces', 'Save what is open now')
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
  await openPage('Workspaces', 'Back to school')
  await press('Open Back to school')
  await soon(jarn.island).toContain('Your Back to school workspace is back')
  await soon(openApps).toContain('Notes')
  expect(await openApps()).not.toContain('Browser')
})
