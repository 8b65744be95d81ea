/*
 * Runs openWorkspace against a recording host and a partly filled bridge, and compares the steps
 * it took and the closing message with what was already open. Each test overrides only the bridge
 * members it is about. The tests cover which applications and pages are opened, how often windows
 * are placed again, and what happens when the user moves on.
 */
import { expect, test } from 'vitest'
import type {
  SavedWorkspace,
  WorkspaceApp,
  WorkspaceGeometryReport,
} from '../../../shared/workspaces/workspaces.ts'
import type { WorkspacesBridge } from './command-host.ts'
import { openWorkspace } from './open-workspace.ts'
import { bridgeForTests, hostForTests, testReport, testWindow, testWorkspace } from './restore.testing.ts'

const app = (name: string, role: WorkspaceApp['role'] = 'app', windows = 1): WorkspaceApp => ({
  name,
  bundle: '',
  role,
  windows: Array(windows).fill(testWindow),
})

/**
 * The workspace is also given to the bridge, so that both sides know the same one. The sleep
 * resolves at once, so repeated placing passes take no real time.
 */
async function open(saved: Partial<SavedWorkspace>, jarn: WorkspacesBridge, stale = () => false) {
  const workspace = testWorkspace('Thesis', saved)
  const { host, steps, told } = hostForTests({ stale })
  await openWorkspace(workspace, host, { jarn: bridgeForTests([workspace], jarn), sleep: async () => {} })
  return { steps, told }
}

test('opens only what is missing, and each page in its previous window', async () => {
  const page = (number: number) => `https://example.org/${number}`
  const { steps, told } = await open(
    {
      apps: [app('Notes'), app('Mail'), app('Safari', 'browser', 3), app('Firefox', 'browser')],
      tabs: [
        ...[1, 2, 3].map((number) => ({ browser: 'Safari', url: page(number) })),
        { browser: 'Firefox', url: page(1) },
        { browser: 'Firefox', url: page(4) },
      ],
    },
    {
      workspacesVisibleWindows: async () => ({ Notes: 1, Mail: 0, Safari: 1, Firefox: 0 }),
      openBrowserTabs: async () => [
        { browser: 'Safari', url: 'http://www.example.org/1#top' },
        { browser: 'Firefox', url: page(4) },
      ],
    },
  )
  expect(steps).toEqual([
    'app Mail',
    `window ${page(2)} in Safari`,
    `window ${page(3)} in Safari`,
    `window ${page(1)} in Firefox`,
    `tab ${page(4)} in Firefox`,
  ])
  expect(told).toEqual(['Your Thesis workspace is back: 2 apps and 5 tabs.'])
})

// An unknown count must not be read as zero, or pages that are open would be opened a second time.
test('keeps open pages when the visible windows are unknown', async () => {
  const tab = { browser: 'Safari', url: 'https://example.org/' }
  const { steps } = await open(
    { apps: [app('Safari', 'browser')], tabs: [tab] },
    { workspacesVisibleWindows: async () => null, openBrowserTabs: async () => [tab] },
  )
  expect(steps).toEqual([])
})

test('opens a page without a browser of its own in the one that the user has open', async () => {
  const { steps } = await open({ tabs: [{ browser: '', url: 'https://example.org/' }] }, {})
  expect(steps).toEqual(['tab https://example.org/ in '])
})

// The numbers are the expected passes and the window count that the message reports, with null for
// no placing at all. In the third row the results 1, 1 and 0 end the passes after two without
// progress, and the best count, 1, is the one told.
test.each<[string, (Partial<WorkspaceGeometryReport> | null)[], number, number | null]>([
  ['until all windows are there', [{ applied: 0 }, { applied: 1 }, { applied: 2 }], 3, 2],
  ['not for what is on another desktop', [{ applied: 1, missing: ['Mail'], otherSpace: ['Mail'] }], 1, 1],
  ['twice at most without progress', [{ applied: 1 }, { applied: 1 }, { applied: 0 }], 3, 1],
  ['not when nothing can be moved', [{ available: false, applied: 0 }], 1, null],
  ['and keeps what it knows when nobody answers', [{ applied: 1 }, null], 2, 1],
])('windows are placed again %s', async (_rule, reports, passes, applied) => {
  let asked = 0
  const { told } = await open(
    { apps: [app('Notes'), app('Mail')] },
    {
      async workspacesApplyGeometry() {
        const report = reports[asked++]
        // A null row stands for a bridge that fails, and a pass beyond the listed reports fails
        // the same way.
        if (!report) throw new Error('No answer')
        return testReport({ missing: ['Mail'], ...report })
      },
    },
  )
  expect(asked).toBe(passes)
  expect(told[0]).toContain(
    applied === null
      ? 'I could not move the windows'
      : applied === 2
        ? 'Windows are back'
        : `${applied} of 2 windows`,
  )
})

test('opens nothing more and says nothing once a restore is superseded', async () => {
  let stale = false
  const { steps, told } = await open(
    { apps: [app('Notes')] },
    {
      async workspacesLeaveFullscreen() {
        // Changes during the first step of the restore, before any application is opened, so the
        // check in the application loop has to catch it.
        stale = true
        return { left: 0, apps: [] }
      },
    },
    () => stale,
  )
  expect([steps, told]).toEqual([[], []])
})
