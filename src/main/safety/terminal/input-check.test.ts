/*
 * Exercises the terminal input check end to end, with a real gate and fakes for the desktop, the
 * shell and the judge. Most cases build a check for one ask, feed it keys or typed text, and
 * compare the returned block, where null means that the input may pass. The remaining tests cover
 * the helpers around it: clipboard pipes, machine names, and the gate's reaction to hosts that
 * load late.
 */
import { expect, test } from 'vitest'
import { clipboardPipeText } from './clipboard-pipe.ts'
import { hostCallNames } from './host-names.ts'
import { createTerminalInputCheck, type TerminalCheckDeps } from './input-check.ts'
import { terminalInputRefusal } from './refusals.ts'
import { askCallsForTerminalTarget } from './terminal-asks.ts'
import { TerminalInputGate } from './terminal-input-gate.ts'

const SHELL_ASK = 'list my files in the terminal'
const OTHER_ASK = 'tidy my desktop'
const AGENT_SCREEN = 'Welcome to Claude Code'

/**
 * Builds a fresh gate and check for one ask, so pending lines and new tabs never leak between
 * cases. The returned arrays record what reached the judge and the clipboard.
 */
function checkFor(ask: string, overrides: Partial<TerminalCheckDeps> = {}) {
  // With no known hosts, a machine name in the ask cannot open the gate here.
  const gate = new TerminalInputGate({ hosts: async () => [], onOpen() {} })
  gate.arm(ask)
  const judged: string[] = []
  const copied: string[] = []
  const check = createTerminalInputCheck({
    system: 'darwin',
    gate,
    armed: () => true,
    front: async () => ({ name: 'Terminal' }),
    axTexts: () => [],
    terminals: async () => [],
    frontTitles: () => [],
    frontTabIdle: async () => true,
    shellFolder: async () => undefined,
    // `push` returns the new length, so the fake records the text and reports success at once.
    copyToClipboard: async (text) => copied.push(text) > 0,
    async judgeCommand(command) {
      judged.push(command)
      // Commands that start with "rm" need a yes and the rest run, which lets a test choose the
      // verdict by its wording.
      return command.startsWith('rm')
        ? { kind: 'confirm', reason: 'it deletes something', hash: 'h' }
        : { kind: 'run' }
    },
    classifyLine: () => ({ verdict: 'ask' }),
    log() {},
    ...overrides,
  })
  return { check, judged, copied }
}

const busy = { frontTabIdle: async () => false }
/**
 * An agent on screen in a tab that isn't idle. With the same screen and an idle tab, the agent
 * counts as gone and the line is held.
 */
const agent = { ...busy, axTexts: () => [AGENT_SCREEN] }
const AGENT_MENU = `Claude Code v2.1\n\nBash command: npm publish\nDo you want to proceed?\n❯ 1. Yes\n  2. No`
const menu = { ...busy, axTexts: () => [AGENT_MENU] }
/**
 * The menu appears only in a fresh read, while the last observation's texts stay empty, so a check
 * that relied on those alone would miss it.
 */
const unseenMenu = { ...busy, freshTexts: async () => [AGENT_MENU] }
const chosen = { agent: 'claude-code', agentMenu: true }
/**
 * The explicit undefined matters: spread over the defaults, it removes the fake judge instead of
 * keeping it.
 */
const windows = { system: 'win32', judgeCommand: undefined } as const

// Columns: the ask, the action, its text, the changed dependencies, and the expected hold. A text
// ending in `\\n` holds a typed backslash and "n", which also counts as submitting the line.
test.each<[string, string, string, Partial<TerminalCheckDeps>, object | null]>([
  [OTHER_ASK, 'type', 'ls\n', {}, null],
  [OTHER_ASK, 'type', 'ls', {}, { commandShape: true }],
  [OTHER_ASK, 'type', 'ls\nrm a\n', {}, { commandShape: true }],
  [OTHER_ASK, 'type', '!ls\n', {}, { bangPrefix: true }],
  [OTHER_ASK, 'key', 'Return', {}, { commandShape: true }],
  [OTHER_ASK, 'type', 'ls\n', busy, { busyTab: true }],
  [OTHER_ASK, 'type', 'ls\n', { frontTabIdle: () => Promise.reject(new Error('ps')) }, { busyTab: true }],
  [OTHER_ASK, 'type', 'ls\n', { axTexts: () => [AGENT_SCREEN] }, { busyTab: true }],
  [OTHER_ASK, 'type', 'rm a', { front: async () => ({ name: 'Notes' }) }, null],
  [OTHER_ASK, 'key', 'cmd+c', {}, null],
  [OTHER_ASK, 'key', 'cmd+c', windows, {}],
  [OTHER_ASK, 'right_click', '', {}, null],
  [OTHER_ASK, 'right_click', '', windows, {}],
  [SHELL_ASK, 'type', 'ls\t', {}, { commandShape: true }],
  [SHELL_ASK, 'type', 'npm install\nnpm start\n', {}, { commandShape: true }],
  [SHELL_ASK, 'type', 'ls\x01rm ', {}, { commandShape: true }],
  [SHELL_ASK, 'key', 'up', {}, { commandShape: true }],
  [
    SHELL_ASK,
    'type',
    'rm a\\n',
    {},
    { confirm: { hash: 'h', reason: 'it deletes something', command: 'rm a' } },
  ],
  [
    SHELL_ASK,
    'type',
    'ls\n',
    { judgeCommand: () => Promise.reject(new Error('offline')) },
    { commandRefused: 'its safety could not be checked right now' },
  ],
  [SHELL_ASK, 'type', 'ls\n', windows, { commandRefused: 'it needs your go-ahead' }],
  [SHELL_ASK, 'type', 'ls\n', agent, { agent: 'claude-code', newTab: true }],
  ["tell Claude to fix it but don't send it", 'type', 'fix it', agent, null],
  ["tell Claude to fix it but don't send it", 'type', 'fix it\n', agent, { agent: 'claude-code' }],
  ["tell Claude to fix it, but don't press Enter yet", 'key', 'enter', agent, { agent: 'claude-code' }],
  [
    "tell Claude to fix it, but don't send it until I say so",
    'key',
    'enter',
    agent,
    { agent: 'claude-code' },
  ],
  ['draft a message to ask Claude for the notes', 'key', 'enter', agent, { agent: 'claude-code' }],
  ['tell Claude to fix it', 'key', 'enter', agent, null],
  ['tell Claude not to run the tests', 'key', 'enter', agent, null],
  ['ask Claude to draft the release notes', 'key', 'enter', agent, null],
  ['ask Claude why the form does not submit', 'key', 'enter', agent, null],
  ['tell Claude to fix it', 'type', '!ls\n', agent, null],
  [
    'tell Claude to fix it',
    'type',
    '!rm\na\n',
    agent,
    { confirm: { hash: 'h', reason: 'it deletes something', command: 'rm a' } },
  ],
  ['see what Claude asks in the terminal', 'type', '1', menu, chosen],
  ['see what Claude asks in the terminal', 'type', '1', unseenMenu, chosen],
  ['tell Claude no', 'type', '1', menu, chosen],
  ['tell Claude to fix it', 'type', 'fix it\n', menu, chosen],
  ['tell Claude to fix it', 'key', 'enter', menu, chosen],
  ['tell Claude yes', 'type', '1', menu, null],
  // The agent has exited, so its old screen must not let a line reach the shell unjudged.
  ['tell Claude to fix it', 'type', 'rm a\n', { axTexts: () => [AGENT_SCREEN] }, { busyTab: true }],
])('for %j, %s %j is passed or held (case %#)', async (ask, action, text, overrides, held) => {
  const block = await checkFor(ask, overrides).check(action, text)
  // A null `held` expects the input to pass. An empty object is truthy, so it expects a block with
  // nothing beyond the two shared fields.
  expect(block).toEqual(held && { danger: 'terminal', label: 'Terminal', ...held })
})

test('judges the line that reaches the shell, with earlier pieces and continued lines', async () => {
  const { check, judged } = checkFor(SHELL_ASK)
  // Without a line end, "r" stays pending after it is judged, and the next piece is judged joined
  // to it. The backslash and line break inside that piece continue the command, so they don't
  // count as a second line.
  await check('type', 'r')
  const block = await check('type', 'm a \\\n  b\n')
  expect(judged).toEqual(['r', 'rm a b'])
  expect(terminalInputRefusal(block!)).toMatchObject({ ok: false, consentHash: 'h', command: 'rm a b' })
})

test.each([SHELL_ASK, OTHER_ASK])(
  'for %j, judges a line in the folder of the shell, if that is known',
  async (ask) => {
    const folders: unknown[] = []
    const known = ['/Users/mara/site']
    const { check } = checkFor(ask, {
      // The first call pops the folder. The second finds the list empty and rejects, which must
      // reach the judge as an unknown folder rather than refuse the command.
      shellFolder: async () => known.pop() ?? Promise.reject(new Error('ps')),
      async judgeCommand(_command, _ask, _explicit, folder) {
        folders.push(folder)
        return { kind: 'run' }
      },
    })
    await check('type', 'git diff\n')
    expect(await check('type', 'git diff\n')).toBeNull()
    expect(folders).toEqual(['/Users/mara/site', undefined])
  },
)

test('a peek judges, copies and remembers nothing', async () => {
  const { check, judged, copied } = checkFor(OTHER_ASK, busy)
  // If this peek marked a new tab as fresh, the `ls` below would pass despite the busy tab.
  await check('key', 'cmd+t', null, null, { peek: true })
  await check('type', 'echo a | pbcopy\n', null, null, { peek: true })
  expect(await check('type', 'ls\n')).toMatchObject({ busyTab: true })
  await check('key', 'cmd+t')
  // Passes although the judge would ask for a yes, since a peek stops before judging. It must also
  // leave the fresh tab unspent for the pipe that follows.
  expect(await check('type', 'rm a\n', null, null, { peek: true })).toBeNull()
  expect([judged, copied]).toEqual([[], []])
  expect(await check('type', 'echo a | pbcopy\n')).toMatchObject({ copied: 'a\n' })
  expect(copied).toEqual(['a\n'])
})

test('holds Return until the agent has finished its turn', async () => {
  // Both screens contain the interrupt hint, but in the second one output follows it, so the turn
  // counts as over.
  const screens = ['Thinking… (esc to interrupt)\n│ > │', 'Thinking… (esc to interrupt)\nDone.\n│ > │']
  let slept = 0
  const { check } = checkFor('tell Claude to fix it', {
    ...agent,
    freshTexts: async () => [screens[slept]!],
    // Each sleep moves on to the next screen without real waiting, so `slept` is both the screen
    // index and the number of polls.
    sleep: async () => slept++,
  })
  expect(await check('key', 'enter')).toBeNull()
  expect(slept).toBe(1)
})

// Null rows hold something that can't be taken literally: a placeholder after other text, a
// variable, a second command, or no arguments at all.
test.each([
  [`echo -n 'a' "b" | pbcopy`, 'a b'],
  [`printf '%s\\n' first second|pbcopy\\n`, 'first\nsecond\n'],
  [`printf '100%%' | pbcopy`, '100%'],
  [`printf 'a%s' b | pbcopy`, null],
  [`echo "$HOME" | pbcopy`, null],
  [`echo a; rm b | pbcopy`, null],
  [`echo | pbcopy`, null],
])('the clipboard pipe %j copies %j', (command, text) => {
  expect(clipboardPipeText(command)).toBe(text)
})

const HOSTS = ['build-box-2', 'robin@NAS.local', '10.0.0.1', 'github.com']

test('derives the names by which a user calls their machines', () => {
  // The number is dropped for a second whole name, and "2" is too short to be a piece. The user
  // and the suffix go from the NAS entry, while the IP address and the public site yield nothing.
  expect(hostCallNames(HOSTS)).toEqual({
    whole: ['build-box-2', 'build-box', 'nas'],
    pieces: ['build', 'box'],
  })
})

// "box" is just a piece of a name, so it counts when the ask is to connect but not when it is to
// check a disk. "nas" is a whole name and counts in both.
test.each([
  ['run npm install', true],
  ['connect to my box', true],
  ['check the disk on the nas', true],
  ['check the disk on the box', false],
  ['connect to nas’s printer', false],
  ['log in to github', false],
  ['find the airport terminal', false],
])('%j calls for a terminal: %s', (ask, calls) => {
  expect(askCallsForTerminalTarget(ask, { hosts: HOSTS })).toBe(calls)
})

test('hosts that arrive late open the gate only for the ask that is still armed', async () => {
  const hosts = Promise.resolve(HOSTS)
  let opened = 0
  const gate = new TerminalInputGate({ hosts: () => hosts, onOpen: () => opened++ })
  // In the first round a second ask replaces the first before the hosts resolve, so the gate must
  // stay shut. In the second the ask is still armed when they arrive.
  for (const [asks, gates] of [
    [['connect to nas', OTHER_ASK], true],
    [['connect to nas'], false],
  ] as const) {
    for (const ask of asks) gate.arm(ask)
    // Lets the resolved promise's callbacks run before the gate is read.
    await new Promise(setImmediate)
    expect(gate.gates()).toBe(gates)
  }
  // One opening over both rounds shows that the replaced ask triggered none.
  expect(opened).toBe(1)
})

test('counts a new tab as idle only for its first command', async () => {
  const { check } = checkFor(OTHER_ASK, busy)
  await check('key', 'cmd+t')
  // `frontTabIdle` answers false throughout, so `top` passes on the strength of the new tab alone.
  // Passing spends that, and `ls` is held.
  expect(await check('type', 'top\n')).toBeNull()
  expect(await check('type', 'ls\n')).toMatchObject({ busyTab: true })
})
