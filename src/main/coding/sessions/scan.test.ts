/*
 * Tests the session scan against real files in a temporary home, with the system's process tools
 * replaced by texts. A test writes transcripts and registry files, sets `processes` and
 * `openFiles` to what the tools would print, and compares the sessions that the scan returns. The
 * clock stands at `NOW` unless a test moves it, and file ages count back from there. The process
 * list and the stubbed `process.kill` read the same text, so that both agree on which processes
 * live.
 */
import { mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import {
  codexCall,
  codexEvent,
  codexMessage,
  codexStart,
  jsonLines,
  prompt,
  reply,
  toolCall,
  toolResult,
  turnEnd,
} from '../../desktop/terminals/agent-files/rows.testing.ts'
import { type ClaudeProcess, createAgentProcesses } from './agent-processes.ts'
import { createSessionScan } from './scan.ts'

/** Shortly after the rows of `rows.testing.ts`. */
const NOW = Date.UTC(2026, 2, 4, 9, 1)
const MINUTE = 60_000

/**
 * A new folder for each test. The two texts below are read at the time of a call, so a test can
 * change them between two scans.
 */
let home = ''
let processes = ''
let openFiles = ''

beforeEach(() => {
  home = tempFolder()
  processes = ''
  openFiles = ''
  // Only `Date` is faked: the file reads and promises that a scan awaits go on as usual.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] })
  // Keeps settings from the developer's own shell from leading the scan out of the temporary home.
  vi.stubEnv('CODEX_HOME', '')
  vi.stubEnv('CLAUDE_CONFIG_DIR', '')
  // Taken before the spy replaces it, so that the stub can still reach the real function.
  const { kill } = process
  vi.spyOn(process, 'kill').mockImplementation((pid, signal) => {
    if (!processes) return kill.call(process, pid, signal)
    // The space after the number makes the match exact: "70 1 claude" keeps 70 alive, but not 7. A
    // missing process throws, as the real call does, and the scan takes that as exited.
    if (!processes.split('\n').some((line) => line.trim().startsWith(`${pid} `))) throw new Error('ESRCH')
    return true
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

function write(path: string, rows: readonly Record<string, unknown>[], age = 0): string {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, jsonLines(rows))
  // `utimesSync` takes seconds, while `NOW` and `age` are in milliseconds.
  utimesSync(file, (NOW - age) / 1000, (NOW - age) / 1000)
  return file
}
const transcript = (id: string, rows: readonly Record<string, unknown>[], age?: number) =>
  write(`.claude/projects/-code-shop/${id}.jsonl`, rows, age)
/**
 * The status is dated `NOW`, later than the rows, so that it isn't taken for an outdated one. The
 * fields come last and can override each default.
 */
const registry = (
  pid: number,
  sessionId: string,
  fields: Partial<ClaudeProcess> & { startedAt?: number } = {},
) => write(`.claude/sessions/${pid}.json`, [{ pid, sessionId, statusUpdatedAt: NOW, ...fields }])

/**
 * Without a process text `ps` fails, and the scan then has no process list. The other tool returns
 * code 1 even with output, and the Codex test expects that output to be used all the same.
 */
const run = vi.fn(async (tool: string) => {
  if (tool === '/bin/ps') return { code: processes ? 0 : 1, stdout: processes, stderr: '' }
  return { code: 1, stdout: openFiles, stderr: '' }
})
/**
 * The returned function remembers processes from one scan to the next. Tests about a change
 * between scans must call the same one again, whereas `scan` below starts afresh each time.
 */
const createScan = () =>
  createSessionScan({
    home,
    processes: createAgentProcesses({ name: 'darwin', homeFolder: home, run }),
    isBlockedPath: (path) => path.startsWith('/code/private'),
    terminals: async () => [{ app: 'Terminal', cwd: '/code/shop', command: 'claude' }],
  })
const scan = () => createScan()()

/**
 * No result follows this call in `asked`, so the tool counts as still running or waiting to be
 * allowed.
 */
const publish = toolCall(2, 'a', 'Bash', { command: 'npm publish', description: 'Share it' })
const asked = [prompt(1, 'Release it'), publish]
const question = toolCall(2, 'q', 'AskUserQuestion', { questions: [{ question: 'Which version?' }] })

// Each row gives the rest of the test's name, the transcript, the status in the registry and the
// fields expected of the session. The same transcript `asked` gives "working" or "awaiting_input"
// by the status alone, while a question to the user needs no status.
it.each([
  ['runs a tool', asked, 'busy', { state: 'working', currentTool: 'Bash Share it' }],
  [
    'waits for a permission',
    asked,
    'waiting',
    { state: 'awaiting_input', question: { text: 'May Claude Code run "npm publish"?', options: [] } },
  ],
  [
    'asks the user',
    [prompt(1, 'Release it'), question],
    '',
    { state: 'awaiting_input', question: { text: 'Which version?', options: [] } },
  ],
  [
    'has stopped',
    [prompt(1, 'Release it'), reply(2, 'Released.'), turnEnd(3)],
    'idle',
    { doneSummary: 'Released.' },
  ],
  [
    'has left agents at work',
    [prompt(1, 'Release it'), reply(2, 'Soon.'), turnEnd(3, 1)],
    'idle',
    { state: 'done', turnEnded: false },
  ],
  ['was stopped before it answered', [prompt(1, 'Release it')], 'idle', { state: 'done', turnEnded: true }],
])(
  'reads a Claude Code session that %s, however long ago it wrote',
  async (_what, rows, status, expected) => {
    // The transcript is 26 hours old, so it is the live process 70 that keeps the session in the
    // list.
    transcript('one', rows, 26 * 60 * MINUTE)
    registry(70, 'one', { status })
    processes = '70 1 claude'
    expect(await scan()).toMatchObject([
      {
        sessionId: 'one',
        projectPath: '/code/shop',
        projectName: 'shop',
        hostApp: 'Terminal',
        pid: 70,
        ...expected,
      },
    ])
  },
)

it('calls a session by the project in which it began', async () => {
  transcript('one', [prompt(1, 'Release it'), reply(2, 'Released.', { cwd: '/code/shop/packages/web' })])
  expect(await scan()).toMatchObject([{ projectPath: '/code/shop', projectName: 'shop' }])
})

it("finds Claude Code's files in the folder that the user has set for them", async () => {
  vi.stubEnv('CLAUDE_CONFIG_DIR', join(home, 'claude'))
  write('claude/projects/-code-shop/one.jsonl', asked, 120 * MINUTE)
  write('claude/sessions/70.json', [{ pid: 70, sessionId: 'one', status: 'waiting', statusUpdatedAt: NOW }])
  processes = '70 1 claude'
  expect(await scan()).toMatchObject([{ sessionId: 'one', pid: 70, state: 'awaiting_input' }])
})

it('goes by the time of the last row when the process writes no status', async () => {
  transcript('thinks', [prompt(55, 'Release it')])
  // No registry file and no process list exist here, so time decides: an open tool call counts as
  // work after 5 minutes, but no longer after 30.
  transcript('waits', asked, 5 * MINUTE)
  transcript('abandoned', asked, 30 * MINUTE)
  const states = (await scan()).map(({ sessionId, state }) => [sessionId, state])
  expect(Object.fromEntries(states)).toEqual({ thinks: 'working', waits: 'working', abandoned: 'done' })
})

it('drops the sessions whose process has exited or is another program now', async () => {
  // Process 71 is missing from the list, and 72 is an editor that merely has "claude" among its
  // arguments. "old" and "new" have no registry file and differ only in age, 30 minutes against
  // none.
  for (const id of ['live', 'exited', 'reused', 'old', 'new'])
    transcript(id, asked, id === 'old' ? 30 * MINUTE : 0)
  registry(70, 'live')
  registry(71, 'exited')
  registry(72, 'reused')
  processes = '70 1 node /opt/node_modules/@anthropic-ai/claude-code/cli.js\n72 1 vim claude'
  expect((await scan()).map(({ sessionId }) => sessionId).sort()).toEqual(['live', 'new'])
})

it('ends the work of a session as soon as its process exits', async () => {
  const scanAgain = createScan()
  transcript('one', [prompt(55, 'Release it'), reply(56, 'I test it first.'), toolCall(57, 'a', 'Bash', {})])
  const file = registry(70, 'one', { status: 'busy' })
  processes = '70 1 claude'
  expect(await scanAgain()).toMatchObject([{ state: 'working' }])
  // Without its file the session still works, because the scan remembers process 70 and finds it
  // in the list.
  rmSync(file)
  expect(await scanAgain()).toMatchObject([{ state: 'working' }])
  // Another process has to be listed here: with an empty text `ps` would fail and the stub would
  // ask the real system about 70.
  processes = '1 0 launchd'
  expect(await scanAgain()).toMatchObject([{ state: 'done', turnEnded: true, doneSummary: '' }])
})

it('lists the processes again only after a while, after an exit, and for Codex', async () => {
  const scanAgain = createScan()
  const listings = async () => {
    // Clears the earlier calls, so that the count covers a single scan.
    run.mockClear()
    await scanAgain()
    return run.mock.calls.filter(([tool]) => tool === '/bin/ps').length
  }
  transcript('own', [prompt(1, 'Fix it')])
  registry(70, 'own')
  processes = '70 1 claude'
  expect([await listings(), await listings()]).toEqual([1, 0])
  // Exactly the age at which the kept list expires, as the scan compares with `>=`.
  vi.setSystemTime(NOW + 4000)
  expect([await listings(), await listings()]).toEqual([1, 0])

  // The registry file still names 70, and the kept list is recent. Only the check that 70 is alive
  // contradicts it and forces a new listing.
  processes = '1 0 launchd'
  expect(await listings()).toBe(1)
  // The reverse case: 70 lives again, but the kept list lacks it.
  processes = '70 1 claude'
  expect([await listings(), await listings()]).toEqual([1, 0])
  write('.codex/sessions/2026/03/04/rollout-1-c.jsonl', [
    ...codexStart('c', '/code/shop'),
    codexMessage(1, 'user', 'Fix it'),
  ])
  // Both scans could reuse the kept list, but each lists once more after it has found a Codex
  // session.
  expect([await listings(), await listings()]).toEqual([1, 1])
})

it('goes by the newer process when a crashed one has left its file', async () => {
  transcript('one', asked)
  // By file name the stale 900.json sorts after 7000.json, so going by the last name would pick
  // the wrong process. The start times tell which is newer.
  registry(900, 'one', { status: 'busy', startedAt: NOW - MINUTE })
  registry(7000, 'one', { status: 'waiting', startedAt: NOW })
  processes = '7000 1 claude --resume one'
  expect(await scan()).toMatchObject([{ pid: 7000, state: 'awaiting_input' }])
})

it('shows a session that another agent started as one of its subagents', async () => {
  transcript('parent', [prompt(1, 'Release it'), reply(2, 'Started.'), turnEnd(3)], 5 * MINUTE)
  transcript('child', asked)
  registry(70, 'parent', { status: 'idle' })
  registry(80, 'child', { status: 'busy' })
  // The child 80 hangs below the shell 75, and that below 70, so the parent is found only by
  // climbing more than one step.
  processes = '70 1 claude\n75 70 /bin/zsh -c claude -p x\n80 75 claude -p x'
  const [parent, ...others] = await scan()
  expect(others).toEqual([])
  // The parent's own status is idle and its turn has ended, but the working child makes it count
  // as working and holds back its summary.
  expect(parent).toMatchObject({ sessionId: 'parent', state: 'working', childSessions: 1, doneSummary: '' })
  expect(parent?.subagents).toMatchObject([
    { agentId: 'session-child', label: 'Release it', state: 'working' },
  ])
})

it('keeps the Codex threads apart that one service serves', async () => {
  const files = ['a', 'b'].map((id) =>
    write(`.codex/sessions/2026/03/04/rollout-${id}.jsonl`, [
      ...codexStart(id, `/code/${id}`),
      ...[codexEvent(1, 'task_started'), codexMessage(1, 'user', 'Release it')],
      codexCall(2, 'x', 'exec_command', { cmd: 'npm publish', sandbox_permissions: 'require_escalated' }),
    ]),
  )
  processes = '60 1 codex\n61 60 /x/codex app-server --listen unix://'
  // The lines follow the field output of `lsof`: p for the process, c for the command, n for an
  // open file. Process 61 holds both threads' files.
  openFiles = `p61\nccodex\nn${files[0]}\nn${files[1]}\n`
  expect(await scan()).toMatchObject([
    { pid: 61, state: 'awaiting_input' },
    { pid: 61, state: 'awaiting_input' },
  ])
  // The command now runs in a shell below 61, so it no longer waits for approval. The process list
  // ties that shell to 61 and not to a thread, and both threads are expected to be working.
  processes += '\n62 61 /bin/zsh -lc npm publish'
  expect(await scan()).toMatchObject([{ state: 'working', question: null }, { state: 'working' }])
})

it('lists the subagents of a session, and names them at the step that started them', async () => {
  transcript('one', [
    prompt(1, 'Release it'),
    toolCall(2, 't', 'Agent', { description: 'Check' }),
    toolResult(3, 't'),
  ])
  const subagents = '.claude/projects/-code-shop/one/subagents'
  write(`${subagents}/agent-x.jsonl`, [
    prompt(2, 'Look at the tests', { isSidechain: true }),
    toolCall(3, 'r', 'Read', { file_path: '/a.test.ts' }, { isSidechain: true }),
  ])
  // The `toolUseId` ties the subagent to step "t" of the parent, which thereby gets its
  // `subagentId`. The label comes from this description, not from the step's shorter "Check" or
  // the subagent's prompt.
  write(`${subagents}/agent-x.meta.json`, [{ description: 'Check the tests', toolUseId: 't' }])
  const [session] = await scan()
  expect(session).toMatchObject({
    state: 'working',
    subagents: [{ agentId: 'x', label: 'Check the tests', currentTool: 'Read a.test.ts', state: 'working' }],
    recentActivity: [{ line: 'Agent Check', subagentId: 'x' }],
  })
})
