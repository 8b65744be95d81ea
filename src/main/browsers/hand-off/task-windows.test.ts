/*
 * Runs the task windows on top of the real record of launched browsers, with a fake system below
 * both. The fake notes the path of each tool it is asked to run, so the tests can tell from that
 * list whether a browser was started, quit or left alone. Opening a session fails in all of them,
 * which leaves only the launch and the clean-up to observe.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createLaunchedBrowsers } from '../launch/launched-browsers.ts'
import { createTaskWindows } from './task-windows.ts'

const surface = {
  link: { crewId: 'c', workerId: 'w' },
  holder: { taskId: 'one', label: 'Jarn' },
  artifactDir: '',
}

/** A Mac on which no window of the user's browsers can be opened, and none is seen. */
function setUp({ isRunning, defaultBrowser = 'Safari' }: { isRunning: boolean; defaultBrowser?: string }) {
  const tools: string[] = []
  const run = vi.fn(async (tool: string) => {
    tools.push(tool)
    // Running any tool counts as starting the browser: from here on the isRunning stub below,
    // which reads the same variable, answers true.
    isRunning = true
    return { code: 0, stdout: '', stderr: '' }
  })
  const home = tempFolder()
  const launched = createLaunchedBrowsers({
    os: { name: 'darwin', run, homeFolder: home },
    recordPath: join(home, 'launched.json'),
    // Scripts sent this way skip the run mock and so never show up in the tools list.
    runBrowserScript: async () => ({ ok: true, out: '1' }),
    defaultBrowser: () => defaultBrowser,
    isInstalled: async () => true,
    isRunning: async () => isRunning,
    isSeen: async () => false,
  })
  const workers = { openUserBrowserSession: async () => ({ ok: false, reason: 'js-off', detail: 'Off.' }) }
  // The cast lets the tests leave out the other dependencies, which are undefined here; a test
  // that calls for one of them must add it first.
  const windows = createTaskWindows({ launched, workers } as unknown as Parameters<
    typeof createTaskWindows
  >[0])
  return { tools, windows }
}

it('quits a browser that was started for a task with the application, though no window opened in it', async () => {
  const { tools, windows } = setUp({ isRunning: false })
  const choice = { mode: 'user', app: 'Safari', launch: 'applescript' } as const
  expect(await windows.open(choice, surface)).toMatchObject({ reason: 'js-off' })
  await windows.beforeQuit()
  expect(tools).toEqual(['/usr/bin/open', '/usr/bin/osascript'])
})

it.each([
  ['Safari', 'applescript'],
  ['Firefox', 'firefox'],
] as const)('never quits a hidden %s that the user has opened since it was chosen', async (app, launch) => {
  const { tools, windows } = setUp({ isRunning: true })
  // The choice still asks for a launch, but the browser already runs without having been started
  // here, so the launch is dropped.
  expect(await windows.open({ mode: 'user', app, launch }, surface)).toMatchObject({ reason: 'js-off' })
  await windows.release('one')
  expect(tools).toEqual([])
})

it.each([
  ['Safari', { app: 'Safari', kind: 'applescript' }],
  ['Firefox', { app: 'Firefox', kind: 'firefox' }],
  ['Firefox Developer Edition', undefined],
  ['Zen', undefined],
])(
  'may start the closed %s for a task only where that has its own profile',
  async (defaultBrowser, expected) => {
    const { windows } = setUp({ isRunning: false, defaultBrowser })
    expect(await windows.closedUserBrowser()).toEqual(expected)
  },
)
