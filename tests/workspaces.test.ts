/*
 * Saves open apps and the places of their windows under a name, then checks that Jarn restores,
 * replaces and deletes such workspaces. A request to save brings up the picker, where the tests
 * click windows and confirm; the window list then tells where everything stands. The tests run in
 * order on one Jarn and hand on state: the first saves thesis, the second denies the accessibility
 * permission, the third deletes thesis, and the fourth grants the permission again.
 */
import { beforeAll, expect, it } from 'vitest'
import type { WindowList } from '../src/shared/ipc/windows.ts'
import { jarnForTests } from './jarn.testing.ts'
import { watchOverlay } from './overlay.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const { onScreen } = watchOverlay(() => jarn.person)

beforeAll(() => jarn.signIn())

/**
 * For requests that are answered directly. A request to save goes through jarn.ask instead,
 * because its answer comes only after the picker is confirmed.
 */
async function ask(words: string, answer: string): Promise<void> {
  await jarn.ask(words)
  await soon(jarn.island).toContain(answer)
}

async function frames() {
  // The list fails when the helper answers late.
  const { windows } = await soon.passes(async () => {
    const list = await jarn.run<WindowList>('index.html', 'jarnWindows.list()')
    expect(list.ok).toBe(true)
    return list
  })
  // Other windows are left out, so that whole results can be compared. The result has one entry
  // per app: if an app had two windows, the later one in the list would count.
  const own = windows.filter(({ app }) => app === 'Notes' || app === 'Files')
  return Object.fromEntries(own.map(({ app, x, y, w, h }) => [app, { x, y, w, h }]))
}

/** Waits until the picker covers this many displays. */
async function untilPickerShows(displays: number): Promise<void> {
  // Counts the overlay frames that would really get a click: not inert, and topmost at a point 40
  // pixels from their left edge and 700 down. A frame that exists but lets clicks through does not
  // count.
  const takingClicks = `[...document.querySelectorAll('[data-app=Jarn]:not([inert]) > iframe[title="Jarn Overlay" i]')]
    .filter((frame) => document.elementFromPoint(frame.getBoundingClientRect().x + 40, 700) === frame).length`
  await soon(() => onScreen(takingClicks)).toBe(displays)
  await soon(() => jarn.run('overlay.html', 'document.body.innerText')).toContain('Click the windows')
}

/** Clicks each app's window near its left edge, and confirms. */
async function pick(apps: string[], displays = 1): Promise<void> {
  const places = await frames()
  await untilPickerShows(displays)
  // A window at x 100, y 50 with a height of 400 is clicked at 130, 250. Each app needs an open
  // window, or its place is undefined and this throws.
  for (const { x, y, h } of apps.map((app) => places[app]!))
    await jarn.person.call('click', { x: x + 30, y: y + h / 2 })
  // The text has no plural ending, so it fits both "1 app" and "2 apps". Enter waits for the
  // count, or it could confirm before the last click was taken.
  await soon(() => jarn.run('overlay.html', 'document.body.innerText')).toMatch(`${apps.length} app`)
  await jarn.person.call('pressKeys', { keys: 'enter' })
}

async function drag(app: string, by: { x: number; y: number }) {
  await jarn.person.call('openApp', { name: app })
  await soon(frames).toHaveProperty(app)
  const { x, y } = (await frames())[app]!
  // This point has to lie on the title bar, clear of its buttons, for the drag to move the window.
  const from = { x: x + 120, y: y + 12 }
  await jarn.person.call('drag', { from, to: { x: from.x + by.x, y: from.y + by.y } })
  // The window must have moved by exactly the given distance. A drag that stops short, as at the
  // edge of a screen, fails here.
  await soon(async () => (await frames())[app]).toMatchObject({ x: x + by.x, y: y + by.y })
}

it('puts two windows back where they were saved, also after a restart', async () => {
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  for (const name of ['Notes', 'Files']) await jarn.person.call('openApp', { name })
  await soon(async () => Object.keys(await frames())).toHaveLength(2)
  await drag('Files', { x: 420, y: 60 })
  const saved = await frames()
  await jarn.ask('Save this as my thesis workspace.')
  await pick(['Notes', 'Files'])
  await soon(jarn.island).toContain('Saved "thesis" with 2 apps. Window positions are in there too.')

  await jarn.quit()
  await jarn.start()
  // Both windows leave their saved places after the restart, so only the restore can make the
  // frames equal again.
  await drag('Notes', { x: 260, y: 180 })
  await drag('Files', { x: -380, y: 90 })
  await ask(
    'Open my thesis workspace.',
    'Your thesis workspace is back: 2 apps. Windows are back where you had them.',
  )
  await soon(frames).toEqual(saved)
})

it('says so when it may not move windows', async () => {
  // Moved away from the saved place first, or a restore that did happen would go unnoticed.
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
  await jarn.ask('Save this as a workspace')
  await pick(['Notes', 'Files'])
  await soon(jarn.island).toContain('What should I call it?')
  await ask('garden', 'Saved "garden" with 2 apps.')
  // Kept as raw text, to show below that the declined replacement left the file exactly as it was.
  const saved = jarn.read('workspaces.json')
  await jarn.ask('Save this as my garden workspace')
  await pick(['Notes', 'Files'])
  await soon(jarn.island).toContain('Replace your garden workspace with what is open now?')
  await ask('keep it', 'Okay, I did not save anything.')
  expect(jarn.read('workspaces.json')).toBe(saved)
  // Names with a command word or a "to" in them must still be understood as names. They are saved
  // directly, without the picker.
  for (const name of ['Remove backgrounds', 'Trip to Oslo'])
    await jarn.run('index.html', `jarn.workspacesSave('${name}')`)
  for (const name of ['Remove backgrounds', 'Trip to Oslo'])
    await ask(`Open my ${name} workspace`, `Your ${name} workspace is back`)

  // The answer takes the keyboard, and a click right after it has appeared does not close it.
  await soon(async () => {
    await jarn.press('Notes', '#dock')
    return jarn.shownWindows()
  }).not.toContain('Jarn island')
  // Goes to Notes, which the click on the Dock brought to the front, so only Files is left.
  await jarn.person.call('pressKeys', { keys: 'cmd+q' })
  await soon(async () => Object.keys(await frames())).toEqual(['Files'])
  await ask('Open my garden workspace', 'Your garden workspace is back: 2 apps.')
  await soon(frames).toHaveProperty('Notes')
  // None of these requests needed a plan from the model.
  expect(jarn.model.requests('plan')).toEqual([])
})

it('offers the windows of two displays, and saves only the chosen app', async () => {
  await jarn.person.call('setSecondDisplay', { on: true })
  // The distance depends on where Files is now, so that its left edge ends at x 1500: from 420 it
  // moves by 1080.
  await drag('Files', { x: 1500 - (await frames()).Files!.x, y: 0 })
  await jarn.ask('Save this as my archive workspace.')
  await pick(['Files'], 2)
  await soon(jarn.island).toContain('Saved "archive" with 1 app')
  // Looks at this entry alone, because the garden workspace in the same file holds Notes.
  const saved = JSON.stringify(
    JSON.parse(jarn.read('workspaces.json')).workspaces.find(
      ({ name }: { name: string }) => name === 'archive',
    ),
  )
  expect(saved).toContain('Files')
  expect(saved).not.toContain('Notes')
  // Clicks reach the apps again.
  await drag('Notes', { x: 20, y: 20 })
  await drag('Files', { x: 20, y: 20 })
})
