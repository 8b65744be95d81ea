/*
 * Runs workspace edits against an in-memory desktop and store. Both tests start from two saved
 * workspaces, so the edited one has a neighbour whose name can collide with it. The table feeds in
 * refused patches and compares the whole list before and after, while the last test applies two
 * accepted patches in a row, the second building on the first.
 */
import { expect, test } from 'vitest'
import { MAX_TABS, MAX_TERMINALS, type WorkspacePatch } from '../../../shared/workspaces/workspaces.ts'
import { workspacesForTests } from './workspaces.testing.ts'

const tab = { browser: 'Safari', url: 'https://example.org/' }
const terminal = { app: 'Terminal', cwd: '/work', command: '' }

/**
 * "Other" is saved first and new rows are appended, so "Thesis" is at index 1 of the list, where
 * the test below looks for it.
 */
async function edited() {
  const workspaces = workspacesForTests({ app: 'Notes' }, { app: 'Safari' })
  await workspaces.save('Other')
  return { ...workspaces, id: (await workspaces.save('Thesis')).id }
}

// The first column is both the test's title and the exact error expected.
test.each<[string, unknown]>([
  ['no name', { name: '  ' }],
  ['name taken', { name: 'other' }],
  ['unknown app', { apps: ['Notes', 'Mail'] }],
  ['empty', { apps: [] }],
  ['bad url', { tabs: [tab, { ...tab, url: 'file:///etc' }] }],
  ['too many tabs', { tabs: Array.from({ length: MAX_TABS + 1 }, () => tab) }],
  ['bad folder', { terminals: [{ ...terminal, cwd: "/work'; rm -rf /" }] }],
  ['bad command', { terminals: [{ ...terminal, command: 'rm -rf /' }] }],
  ['too many terminals', { terminals: Array.from({ length: MAX_TERMINALS + 1 }, () => terminal) }],
  ['bad change', { tabs: 'all' }],
])('%s: nothing changes', async (error, patch) => {
  const { id, updateWorkspace, listWorkspaces } = await edited()
  const before = listWorkspaces()
  expect(updateWorkspace(id, patch)).toEqual({ ok: false, error })
  // An unknown id is reported before the patch is looked at, so the answer is the same for each
  // row of the table.
  expect(updateWorkspace('gone', patch)).toEqual({ ok: false, error: 'unknown workspace' })
  expect(listWorkspaces()).toEqual(before)
})

test('applies the edits and keeps the windows with their applications', async () => {
  const { id, updateWorkspace, listWorkspaces } = await edited()
  const [notes, safari] = listWorkspaces()[1]!.apps
  const patch: WorkspacePatch = {
    name: 'Book',
    apps: ['safari', 'Notes'],
    tabs: [{ ...tab, url: 'https://example.org/#top' }],
    terminals: [{ ...terminal, command: 'claude', window: 2 }],
  }
  expect(updateWorkspace(id, patch).ok).toBe(true)
  // The applications follow the order of the patch, "safari" finds "Safari", and the address is
  // stored without its "#top".
  expect(listWorkspaces()[1]).toMatchObject({
    id,
    name: 'Book',
    apps: [safari, notes],
    tabs: [tab],
    terminals: [{ ...terminal, command: 'claude', window: 2 }],
  })
  // A patch with only `apps` leaves the name and the tabs from the first edit alone.
  expect(updateWorkspace(id, { apps: ['Notes'] }).ok).toBe(true)
  expect(listWorkspaces()[1]).toMatchObject({ name: 'Book', apps: [notes], tabs: [tab] })
})
