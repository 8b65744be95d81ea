import { beforeAll, expect, it } from 'vitest'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

beforeAll(() => jarn.signIn())

async function ask(words: string, answer: string): Promise<void> {
  await jarn.ask(words)
  await soon(jarn.island).toContain(answer)
}

async function frames() {
  const { windows } = await jarn.run<WindowList>('index.html', 'jarnWindows.list()')
  const own = windows.filter(({ app }) => app === 'Notes' || app === 'Files')
  return Object.fromEntries(own.map(({ app, x, y, w, h }) => [app, { x, y, w, h }]))
}

async function drag(app: string, by: { x: number; y: number }) {
  await jarn.person.call('openApp', { name: app })
  const { x, y } = (await frames())[app]!
  const from = { x: x + 120, y: y + 12 }
  await jarn.person.call('drag', { from, to: { x: from.x + by.x, y: from.y + by.y } })
  await soon(async () => (await frames())[app]).toMatchObject({ x: x + by.x, y: y + by.y })
}

it('puts two windows back where they were saved, also after a restart', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  for (const name of ['Notes', 'Files']) await jarn.person.call('openApp', { name })
  await soon(async () => Object.keys(await frames())).toHaveLength(2)
  await drag('Files', { x: 420, y: 60 })
  const saved = await frames()
  await ask(
    'Save this as my thesis workspace.',
    'Saved "thesis" with 2 apps. Window positions are in there too.',
  )

  await jarn.quit()
  await jarn.start()
  await drag('Notes', { x: 260, y: 180 })
  await drag('Files', { x: -380, y: 90 })
  await ask(
    'Open my thesis workspace.',
    'Your thesis workspace is back: 2 apps. Windows are back where you had them.',
  )
  expect(await frames()).toEqual(saved)
})

it('says so when it may not move windows', async () => {
  await drag('Notes', { x: 40, y: 40 })
  const moved = await frames()
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'denied' })
  await ask('Open my thesis workspace.', 'I could not move the windows this time')
  expect(await frames()).toEqual(moved)
})

it('deletes a workspace', async () => {
  await ask('Delete my thesis workspace.', 'Deleted "thesis".')
  expect(JSON.parse(jarn.read('workspaces.json'))).toEqual({ workspaces: [] })
})

it('asks for a name on the island, and opens an app of the workspace that was quit', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await ask('Save this as a workspace', 'What should I call it?')
  await ask('garden', 'Saved "garden" with 2 apps.')

  await jarn.person.call('openApp', { name: 'Notes' })
  await jarn.person.call('pressKeys', { keys: 'cmd+q' })
  await soon(async () => Object.keys(await frames())).toEqual(['Files'])
  await ask('Open my garden workspace', 'Your garden workspace is back: 2 apps.')
  expect(await frames()).toHaveProperty('Notes')
  expect(jarn.model.requests('plan')).toEqual([])
})
