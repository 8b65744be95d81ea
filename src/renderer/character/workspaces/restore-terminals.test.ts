/*
 * Runs restoreTerminals against a fake host and bridge and compares the recorded steps and the
 * tally. The first tests fix the full sequence of keys; the others change one condition, such as
 * the front application, the folder or a newer request, and check that typing stops there. Steps
 * that go to the wrong window would type commands into it, so the exact point of stopping matters.
 */
import { expect, test, vi } from 'vitest'
import type { WorkspaceTerminal } from '../../../shared/workspaces/workspaces.ts'
import { boundedHost, RESTORE_STEP_MS } from './bounded.ts'
import type { CommandHost, WorkspacesBridge } from './command-host.ts'
import { bridgeForTests, hostForTests, testWorkspace } from './restore.testing.ts'
import { restoreTerminals } from './restore-terminals.ts'

/**
 * The window key is left out, not set to undefined, when no number is given.
 */
const terminal = (cwd: string, command = '', window?: number): WorkspaceTerminal => ({
  app: 'iTerm2',
  cwd,
  command,
  ...(window !== undefined && { window }),
})

async function restore(
  terminals: WorkspaceTerminal[],
  hostMore: Partial<CommandHost> = {},
  jarnMore: WorkspacesBridge = {},
) {
  const workspace = testWorkspace('Thesis', { terminals })
  const { host, steps } = hostForTests(hostMore)
  // restoreTerminals fills this object in place, so it is read after the await.
  const tally = { appsOpened: 0, tabsOpened: 0, terminalsOpened: 0, terminalsSkipped: 0, appsFailed: [] }
  const jarn = bridgeForTests([workspace], jarnMore)
  // Pauses end at once, so the tests don't wait in real time.
  await restoreTerminals(workspace, boundedHost(host), tally, { jarn, sleep: async () => {} })
  return { steps, opened: tally.terminalsOpened, skipped: tally.terminalsSkipped, failed: tally.appsFailed }
}

test('each window opens with its tabs, and what ran there starts or waits for the user', async () => {
  const terminals = [
    terminal('/a', 'claude', 1),
    terminal('/b', 'vim', 1),
    terminal('/c', 'rm -rf /', 2),
    terminal('/d'),
  ]
  // /a and /b share window 1, so the second opens as a tab. "claude" is entered, "vim" is typed
  // but left for the user to confirm, and "rm -rf /" is not typed at all. /d has no window number
  // and gets a window of its own. All four count as opened, whatever became of their commands.
  expect(await restore(terminals)).toEqual({
    steps: [
      'app iTerm2',
      ...['cmd+n', "type cd '/a'", 'enter', 'type claude', 'enter'],
      ...['cmd+t', "type cd '/b'", 'enter', 'type vim'],
      ...['cmd+n', "type cd '/c'", 'enter'],
      ...['cmd+n', "type cd '/d'", 'enter'],
    ],
    opened: 4,
    skipped: 0,
    failed: [],
  })
})

test('folders that have a shell are left alone', async () => {
  // The trailing slash must not keep "/a/" from matching "/a".
  const getWorkContext = async () => ({ terminals: [{ cwd: '/a/' }] })
  expect(await restore([terminal('/a')], {}, { getWorkContext })).toMatchObject({ steps: [], opened: 1 })
})

// An application that does not come to the front is asked for four times. In the second row the
// replaced inputKey records nothing, so the refused key does not appear among the steps.
test.each<[string, Partial<CommandHost>, WorkspacesBridge, string[]]>([
  ['no terminal comes to the front', { frontmostApp: async () => 'Mail' }, {}, Array(4).fill('app iTerm2')],
  ['no new window opens', { inputKey: async () => ({ ok: false }) }, {}, ['app iTerm2']],
  ['the folder is gone', {}, { workspacesFolders: async () => [] }, ['app iTerm2']],
])('nothing is typed when %s', async (_case, host, jarn, steps) => {
  expect(await restore([terminal('/a', 'claude')], host, jarn)).toMatchObject({
    steps,
    opened: 0,
    skipped: 1,
  })
})

const typedInFull = ['cmd+n', "type cd '/a'", 'enter', 'type claude', 'enter']

// Three changes after one to four steps make twelve cases. The full sequence has five steps, so at
// least one is always held back.
test.each(
  ['Mail', 'Terminal', 'no folder'].flatMap((change) => [1, 2, 3, 4].map((done) => [change, done] as const)),
)('with %s there after %i steps, nothing more is typed', async (change, done) => {
  const typed: string[] = []
  // push returns the new length, so each step is recorded and reported as successful.
  const note = async (step: string) => ({ ok: typed.push(step) > 0 })
  const now = () => (typed.length < done ? 'iTerm2' : change)
  // All is well until the given number of steps was typed; from then on the change is in effect.
  // "no folder" leaves iTerm2 in front and empties the list of folders instead.
  await restore(
    [terminal('/a', 'claude')],
    {
      inputKey: note,
      inputType: (text) => note(`type ${text}`),
      frontmostApp: async () => (now() === 'no folder' ? 'iTerm2' : now()),
    },
    { workspacesFolders: async () => (now() === 'no folder' ? [] : ['/a']) },
  )
  expect(typed).toEqual(typedInFull.slice(0, done))
})

test('says nothing more once the user has asked for something else', async () => {
  let stale = false
  const narrated: string[] = []
  const host: Partial<CommandHost> = {
    stale: () => stale,
    narrate: (text) => narrated.push(text),
    async inputKey() {
      // The request goes stale during the very first key, so the folder must not be typed
      // afterwards.
      stale = true
      return { ok: true }
    },
  }
  expect(await restore([terminal('/a')], host)).toMatchObject({ steps: ['app iTerm2'] })
  expect(narrated).toEqual(['Opening iTerm2…'])
})

test('a step that hangs ends the restore of terminals', async () => {
  vi.useFakeTimers()
  const typed: string[] = []
  const inputType = (text: string) => {
    typed.push(text)
    // The second text never settles, so only the time limit can end that step.
    return typed.length === 2 ? new Promise<never>(() => {}) : Promise.resolve({ ok: true })
  }
  const restored = restore(
    ['/a', '/b', '/c', '/d', '/e'].map((cwd) => terminal(cwd)),
    { inputType },
  )
  // The restore is not awaited before this, because it would hang until the fake clock reaches the
  // limit.
  await vi.advanceTimersByTimeAsync(RESTORE_STEP_MS)
  vi.useRealTimers()
  // The first folder opened. The one that hung and the three never tried are all skipped, which
  // makes four.
  expect(await restored).toMatchObject({ opened: 1, skipped: 4 })
  expect(typed.length).toBe(2)
})

// A quote, a line break, a relative path and a path of 901 characters. Such folders are refused
// before the terminal application is even opened, hence no steps at all.
test.each(["/a'; rm -rf ~; '", '/a\nrm -rf ~', 'a', `/${'x'.repeat(900)}`])(
  'the folder %j is never typed',
  async (cwd) => {
    expect(await restore([terminal(cwd)])).toMatchObject({ steps: [], skipped: 1 })
  },
)
