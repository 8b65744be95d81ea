/*
 * Checks what saving a workspace keeps, leaves out or rewrites, and how the stored list is
 * protected. Each test sets up a fake desktop with windows, running applications, tabs and
 * terminals, saves it, and looks at the workspace returned or at the list read back. The later
 * tests save repeatedly under one name or make the store fail, to show that earlier workspaces
 * survive.
 */
import { expect, test } from 'vitest'
import { laptop, monitor, workspacesForTests } from './workspaces.testing.ts'

test('saves what is on this desktop, without secrets', async () => {
  const { desktop, save, previewWorkspaceApps } = workspacesForTests(
    { app: 'Notes', x: 100, y: 115, w: 700, h: 525 },
    { app: 'chrome', x: 1500, y: 100 },
    { app: 'Music', onScreen: false },
    { app: 'iTerm2', onScreen: false },
    { app: 'Jarn' },
    { app: 'Dock' },
  )
  // Mail runs without a window and wasn't chosen, so it must not appear in the preview or the
  // workspace.
  desktop.running.push({ name: 'Google Chrome', pid: 999 }, { name: 'Mail', pid: 998 })
  // Without query and fragment the first two addresses are equal, and both browser names mean the
  // same one, so a single tab remains. The token is gone with the query.
  desktop.tabs = [
    { browser: 'chrome', url: 'https://example.org/?token=1' },
    { browser: 'Google Chrome', url: 'https://example.org/#top' },
    { browser: 'chrome', url: `https://example.org/${'x'.repeat(280)}` },
  ]
  // Of the commands only claude is kept, in lower case; curl is saved as an empty string. The
  // application called shell becomes Terminal.
  desktop.terminals = [
    { app: 'iTerm2', cwd: '/code/app', command: 'Claude' },
    { app: 'shell', cwd: '/code/site', command: 'curl' },
    { app: 'iTerm2', cwd: '/code/robin’s', command: '' },
  ]

  expect(await previewWorkspaceApps()).toEqual(['Notes', 'Google Chrome', 'iTerm2'])
  const workspace = await save('  Thesis ')
  expect(workspace).toMatchObject({
    name: 'Thesis',
    apps: [
      { name: 'Notes', role: 'app' },
      { name: 'Google Chrome', role: 'browser' },
      { name: 'iTerm2', role: 'terminal' },
    ],
    geometryCaptured: true,
    displays: [{ id: 1, key: laptop.key }, { id: 2 }],
  })
  const [notes, chrome] = workspace.apps
  // The fractions refer to the work area, which is 1400 by 875 and starts at y 25: (115 - 25) /
  // 875 for y, 700 / 1400 for the width and 525 / 875 for the height.
  expect(notes!.windows).toEqual([
    {
      x: 100,
      y: 115,
      w: 700,
      h: 525,
      display: laptop.id,
      displayKey: laptop.key,
      rel: { x: 100 / 1400, y: 90 / 875, w: 0.5, h: 0.6 },
    },
  ])
  // At x 1500 the window lies beyond the laptop's 1400, so it belongs to the monitor.
  expect(chrome!.windows).toMatchObject([{ displayKey: monitor.key }])
  expect(workspace.tabs).toEqual([{ browser: 'Google Chrome', url: 'https://example.org/' }])
  expect(workspace.terminals).toEqual([
    { app: 'iTerm2', cwd: '/code/app', command: 'claude' },
    { app: 'Terminal', cwd: '/code/site', command: '' },
    { app: 'iTerm2', cwd: '/code/robin’s', command: '' },
  ])
})

test('only what the user chose is saved, also without a window', async () => {
  const { desktop, save } = workspacesForTests({ app: 'Notes' }, { app: 'Safari' })
  desktop.running.push({ name: 'Music', pid: 900 })
  desktop.tabs = [{ browser: 'Safari', url: 'https://example.org/' }]
  desktop.terminals = [{ app: 'Terminal', cwd: '/work', command: '' }]
  // The choice ignores case. Music is saved although it has no window, while the tab and the
  // terminal go because their applications weren't chosen.
  const { apps, tabs, terminals } = await save('Quiet', ['music', 'Notes'])
  expect(apps.map(({ name }) => name)).toEqual(['Notes', 'Music'])
  expect([tabs, terminals]).toEqual([[], []])
})

test('where windows can’t be read, the running applications are saved without them', async () => {
  const { desktop, save } = workspacesForTests({ app: 'Notes' })
  // Only the frames are emptied. Notes is still running, which is what the save falls back on.
  desktop.frames = []
  expect(await save('Blind')).toMatchObject({
    apps: [{ name: 'Notes', windows: [] }],
    geometryCaptured: false,
  })
})

test('replaces a workspace of the same name, but not with an empty one', async () => {
  const { desktop, save, saveWorkspace, listWorkspaces } = workspacesForTests({ app: 'Notes' })
  const first = await save('Thesis')
  desktop.show({ app: 'Files' })
  // The replacement keeps the id and creation time of the first workspace but takes the new
  // spelling of the name.
  expect(await save('thesis')).toMatchObject({ id: first.id, createdAt: first.createdAt, name: 'thesis' })
  desktop.show()
  // With no windows and nothing running there is nothing to save, and the workspace with Files
  // must survive the attempt.
  desktop.running = []
  expect(await saveWorkspace('THESIS')).toMatchObject({ ok: false })
  expect(await saveWorkspace(' ')).toEqual({ ok: false, error: 'no name' })
  expect(listWorkspaces().map(({ apps }) => apps.map(({ name }) => name))).toEqual([['Files']])
})

test('never overwrites unreadable workspaces, and leaves no trace of a refused write', async () => {
  const { desktop, store, save, saveWorkspace, deleteWorkspace, listWorkspaces } = workspacesForTests({
    app: 'Notes',
  })
  const { id } = await save('Thesis')
  // While the store can't be read, listing gives an empty result, but saving and deleting throw.
  // Treating it as empty there would overwrite what is stored.
  desktop.disk.broken = true
  await expect(saveWorkspace('Other')).rejects.toThrow()
  expect(() => deleteWorkspace(id)).toThrow()
  expect(listWorkspaces()).toEqual([])
  desktop.disk.broken = false
  // Now reading works and writing fails. Both changes are refused, and the list must still show
  // the old state rather than the one that was never written.
  desktop.disk.full = true
  expect(await saveWorkspace('Other')).toEqual({ ok: false, error: 'store write failed' })
  expect(deleteWorkspace(id)).toBe(false)
  expect(listWorkspaces().map(({ name }) => name)).toEqual(['Thesis'])

  const tabs = ['nowhere', 'https://example.org/'].map((url) => ({ browser: 'Safari', url }))
  // One of the four entries survives: the first two aren't usable workspaces, and the last repeats
  // an id already taken. The survivor loses its invalid tab and gets empty lists for what it
  // lacks.
  store.set('workspaces', [{ id: 'x' }, 7, { id, name: 'Kept', tabs }, { id, name: 'Again' }])
  expect(listWorkspaces()).toMatchObject([{ id, name: 'Kept', apps: [], tabs: [tabs[1]], displays: [] }])
  // A value that isn't a list may hold data in another form, so saving throws instead of replacing
  // it.
  store.set('workspaces', { later: 'format' })
  await expect(saveWorkspace('Other')).rejects.toThrow()
})
