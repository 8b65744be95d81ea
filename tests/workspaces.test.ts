import { expect, it } from 'vitest'
import type { WorkspacesBridge } from '../src/renderer/character/workspaces/command-host.ts'
import { hostForTests } from '../src/renderer/character/workspaces/restore.testing.ts'
import { createWorkspaceCommands } from '../src/renderer/character/workspaces/workspace-commands.ts'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** The character's page takes no asks yet, so its commands run here, over that page's own bridge. */
const bridge: WorkspacesBridge = new Proxy(
  {},
  {
    get:
      (_bridge, member: string) =>
      (...args: unknown[]) =>
        jarn.run('index.html', `jarn.${member}(...${JSON.stringify(args)})`),
  },
)
const commands = createWorkspaceCommands({ jarn: bridge })

async function ask(words: string): Promise<string | undefined> {
  const { host, told } = hostForTests()
  expect(await commands.tryWorkspaceCommand(words, host, { door: true })).toBe(true)
  return told.at(-1)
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
  expect(await ask('Save this as my thesis workspace.')).toBe(
    'Saved "thesis" with 2 apps. Window positions are in there too.',
  )

  await jarn.quit()
  await jarn.start()
  await drag('Notes', { x: 260, y: 180 })
  await drag('Files', { x: -380, y: 90 })
  expect(await ask('Open my thesis workspace.')).toBe(
    'Your thesis workspace is back: 2 apps. Windows are back where you had them.',
  )
  expect(await frames()).toEqual(saved)
})

it('says so when it may not move windows', async () => {
  await drag('Notes', { x: 40, y: 40 })
  const moved = await frames()
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'denied' })
  expect(await ask('Open my thesis workspace.')).toMatch('I could not move the windows this time')
  expect(await frames()).toEqual(moved)
})

it('forgets a workspace that is deleted', async () => {
  expect(await ask('Delete my thesis workspace.')).toBe('Deleted "thesis".')
  expect(JSON.parse(jarn.read('workspaces.json'))).toEqual({ workspaces: [] })
})
