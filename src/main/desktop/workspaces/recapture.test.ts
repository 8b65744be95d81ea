/*
 * Tests the recapture of a saved layout against a fake desktop whose windows, running applications
 * and frames are set before each call. The cases cover what is stored, edits that land during a
 * capture, and the sentence for each failure.
 */
import { expect, test } from 'vitest'
import { recaptureFailureLine } from './recapture-line.ts'
import { workspacesForTests } from './workspaces.testing.ts'

test('stores the windows that are present and reports the others', async () => {
  const { desktop, save, updateWorkspace, recaptureWorkspaceLayout } = workspacesForTests(
    { app: 'Notes' },
    { app: 'Mail' },
    { app: 'Music' },
    { app: 'Files' },
  )
  const { id, apps } = await save('Thesis')
  // The workspace has a folder for a terminal but no terminal application among its members, so
  // the recapture has to add Terminal itself.
  updateWorkspace(id, { terminals: [{ app: 'shell', cwd: '/work', command: '' }] })
  // Notes has two windows, Mail has one on another desktop, Music runs without any, and Files is
  // taken off the running list below. Terminal's window is off screen too but is still stored,
  // which makes three windows.
  desktop.show(
    { app: 'Notes', x: 300 },
    { app: 'Notes', x: 900 },
    { app: 'Mail', onScreen: false },
    { app: 'Terminal', onScreen: false },
  )
  desktop.running = desktop.running.filter(({ name }) => name !== 'Files')

  const result = await recaptureWorkspaceLayout(id)
  expect(result).toMatchObject({
    ok: true,
    windows: 3,
    displays: 2,
    missing: ['Mail', 'Files'],
    windowless: ['Music'],
  })
  // Members without a captured window keep their stored entry unchanged, and the added terminal
  // comes last.
  expect(result.ok && result.workspace.apps).toMatchObject([
    { name: 'Notes', windows: [{ x: 300 }, { x: 900 }] },
    apps[1],
    apps[2],
    apps[3],
    { name: 'Terminal', role: 'terminal', windows: [{ x: 0 }] },
  ])
})

test('a change that lands while the windows are read is kept', async () => {
  const { desktop, save, updateWorkspace, deleteWorkspace, recaptureWorkspaceLayout, listWorkspaces } =
    workspacesForTests({ app: 'Notes' }, { app: 'Mail' })
  const { id } = await save('Thesis')
  desktop.show({ app: 'Notes', x: 300 }, { app: 'Mail', x: 500 })
  // The call isn't awaited yet: it has read the row with both applications and now waits for the
  // desktop. The edits below land in that gap, so the result must have the new name and must not
  // bring Notes back.
  const recaptured = recaptureWorkspaceLayout(id)
  updateWorkspace(id, { name: 'Book', apps: ['Mail'] })
  await save('Other')
  await recaptured
  expect(listWorkspaces()).toMatchObject([
    { name: 'Book', apps: [{ name: 'Mail', windows: [{ x: 500 }] }] },
    { name: 'Other' },
  ])

  // A workspace deleted in the same gap must not be written again; only 'Other' remains.
  const late = recaptureWorkspaceLayout(id)
  deleteWorkspace(id)
  expect(await late).toMatchObject({ ok: false, error: 'unknown workspace' })
  expect(listWorkspaces().length).toBe(1)
})

test('reports why a layout can’t be captured', async () => {
  const { desktop, save, recaptureWorkspaceLayout } = workspacesForTests({ app: 'Notes' })
  const { id } = await save('Thesis')
  const line = async () => {
    const result = await recaptureWorkspaceLayout(id)
    return result.ok ? '' : result.line
  }
  // The steps build on each other, as each keeps the state that the one before has left.
  desktop.show({ app: 'Notes', onScreen: false })
  expect(await line()).toBe('Notes is open on another desktop. Switch to that desktop, then recapture.')
  // A minimized window is neither on another desktop nor closed, so the general sentence is used.
  desktop.show({ app: 'Notes', onScreen: false, minimized: true })
  expect(await line()).toMatch(/^None of its apps have a window on screen\./)
  desktop.running = []
  expect(await line()).toBe('Notes is not open. Open it where you want it, then recapture.')
  // Without any frames the capture stops before it looks at single applications, so Notes is no
  // longer named although it still isn't running.
  desktop.frames = []
  expect(await line()).toMatch(/^I could not see any windows just now\./)
  desktop.canMove = false
  expect(await line()).toBe('Window positions are not available on this Mac.')
  expect(await recaptureWorkspaceLayout('gone')).toMatchObject({
    line: 'That workspace is gone. Refresh the list.',
  })
})

test('at most three applications are named', () => {
  // Five entries hold four different names, so Files is the one left out.
  const offDesktop = ['Notes', 'Mail', 'Notes', 'Music', 'Files']
  expect(recaptureFailureLine('nothing on screen', { offDesktop, notRunning: [] })).toBe(
    'Notes, Mail and Music are open on another desktop. Switch to that desktop, then recapture.',
  )
})
