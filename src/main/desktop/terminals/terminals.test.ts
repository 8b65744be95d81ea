/*
 * Checks how terminal tabs, the agents in them and recent work are read from fixed tool output,
 * and how windows are tiled. Process tables in the form of `ps` pass through the process readers
 * into the tab list, and one test carries that list on into the work summary with a real git
 * repository. The tests of titles, listings and tiles feed plain values straight to the functions.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { runTool } from '../../../platform/run-tool.ts'
import { testReader } from '../../safety/blocked-folders/folder-reader.testing.ts'
import { codingAgentBusyInText, codingAgentInText } from './coding-agent-text.ts'
import { pickHostTerminal } from './host-terminal.ts'
import { createProcessReaders } from './processes.ts'
import { parseItermSessionList } from './tabs/listings.ts'
import { createTerminalShells, type TtyState } from './tabs/terminal-shells.ts'
import { createShellRunner } from './tabs/tty-io.ts'
import { gridRects } from './tiling.ts'
import { createWorkContextCache, gatherWorkContext } from './work-context/work-context.ts'

const JARN_PID = 90
/**
 * The first numbers of a row are the process, its parent, its group and the terminal's foreground
 * group. Process 91 descends from JARN_PID, so its tab must not appear in the list.
 */
const PS = `
 10  1 10  0 S  ??      /System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal
 20 10 20 21 Ss ttys001 -zsh
 21 20 21 21 S+ ttys001 npm run dev
 30 10 30 31 Ss ttys002 -zsh
 31 30 31 31 S+ ttys002 zsh
 40 10 40 41 Ss ttys003 -zsh
 41 40 41 41 S+ ttys003 /bin/bash
 90 10 90  0 S  ??      Jarn
 91 90 91 91 S+ ttys009 /bin/sh`
const PS_ARGS = '31 zsh -i\n41 /bin/bash ./deploy.sh\n91 /bin/sh\n'
/**
 * Shell 40 has no folder here, so its tab is expected with an empty one. The doubled backslashes
 * keep the bytes of "ä" as escaped text, which the reader has to decode.
 */
const LSOF = 'p20\nfcwd\nn/code/shop\np30\nn/code\np31\nn/code/K\\xc3\\xa4se\np91\nn/own\n'

function systemWith(homeFolder: string): Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'> {
  return {
    name: 'darwin',
    homeFolder,
    async run(tool, args) {
      if (tool === 'git') return runTool(tool, args)
      // The folder list comes with exit code 1, so the reader must use the output even when the
      // command reports a failure.
      if (tool !== '/bin/ps') return { code: 1, stdout: LSOF, stderr: '' }
      return { code: 0, stdout: args.includes('-p') ? PS_ARGS : PS, stderr: '' }
    },
  }
}

test("lists the user's tabs with the nested shell's folder, and none of Jarn's own shells", async () => {
  const tabs = createTerminalShells(createProcessReaders(systemWith('/home')), JARN_PID)
  // The third tab is busy although a shell is in front, because `/bin/bash ./deploy.sh` runs a
  // script. The second has only an interactive `zsh -i` in front, so it is idle.
  expect(await tabs.terminalShellTabs()).toMatchObject([
    { app: 'Terminal', tty: '/dev/ttys001', cwd: '/code/shop', idle: false },
    { app: 'Terminal', tty: '/dev/ttys002', cwd: '/code/Käse', idle: true },
    { app: 'Terminal', tty: '/dev/ttys003', cwd: '', idle: false },
  ])
})

// The rows hold a stray node process 19 on the first shell's terminal, an agent that runs below
// node, shell 23 that this agent opened on a terminal of its own, and a tab where login and sudo
// surround the shells.
test('reads one tab for each terminal, whatever runs in it, and none of those that agents open', async () => {
  const packages = '/opt/homebrew/lib/node_modules'
  const stdout = `
 10  1 10  0 S  ??      /System/Applications/Utilities/Terminal.app/Contents/MacOS/Terminal
 19  1 19 20 S  ttys001 node
 20 10 20 21 Ss ttys001 -zsh
 21 20 21 21 S+ ttys001 node
 22 21 21 21 S+ ttys001 ${packages}/@openai/codex/vendor/codex/codex
 23 22 23 23 Ss+ ttys002 /bin/zsh
 30 10 30 31 Ss ttys003 login
 31 30 31 33 S  ttys003 -zsh
 32 31 33 33 S+ ttys003 sudo
 33 32 33 33 S+ ttys003 zsh
 40 10 40 41 Ss ttys004 -zsh
 41 40 41 41 S+ ttys004 npm run dev
 42 41 41 41 S+ ttys004 sh`
  // A folder made from the pid shows in `cwd` which process was picked.
  const folders = async (pids: readonly number[]) => new Map(pids.map((pid) => [pid, `/code/${pid}`]))
  const readers = createProcessReaders({ name: 'darwin', run: async () => ({ code: 0, stdout, stderr: '' }) })
  const shells = await createTerminalShells({ ...readers, folders }, JARN_PID).terminalShells()
  expect(shells).toMatchObject([
    { tty: '/dev/ttys001', shellPid: 20, cwd: '/code/20', command: 'codex', agent: { name: 'codex' } },
    { tty: '/dev/ttys003', shellPid: 31, agent: null },
    { tty: '/dev/ttys004', shellPid: 40, cwd: '/code/40', command: 'npm', idle: false },
  ])
})

// An option's value is no script: `pipefail` and `vi` belong to `-o`, and the init file's path
// holds spaces that ps prints without quotes. In the first row `--rcfile` follows the script's
// name, so it is an argument of the script.
test.each([
  ['bash deploy.sh --rcfile x', true],
  ['bash -e -o pipefail deploy.sh', true],
  ['sh -c read answer', true],
  ['bash -l -o vi', false],
  ['/bin/bash --init-file /Applications/Visual Studio Code.app/shell.sh', false],
])('tells that the shell "%s" runs a script: %s', async (args, isScript) => {
  const run = async () => ({ code: 0, stdout: `  41 ${args}\n`, stderr: '' })
  expect((await createProcessReaders({ name: 'darwin', run }).scripts([41])).has(41)).toBe(isScript)
})

test("summarises sessions and tabs without running the repository's monitor command", async () => {
  const home = mkdtempSync(join(tmpdir(), 'jarn-work-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  const [project, transcripts] = [join(home, 'site'), join(home, '.claude/projects/site')]
  for (const folder of [project, transcripts]) mkdirSync(folder, { recursive: true })
  writeFileSync(join(project, 'package.json'), '{"dependencies":{"vite":"1","next":"1"}}')
  execFileSync('git', ['init', '-q', project])
  // Git would run this command while it reads the status, and the file `ran` would show it. The
  // `#` turns the arguments that git appends into a shell comment.
  execFileSync('git', ['-C', project, 'config', 'core.fsmonitor', `touch ${join(home, 'ran')} #`])
  const said = (content: string) => JSON.stringify({ type: 'user', cwd: project, message: { content } })
  // The second message must become the topic, since the one that begins with "Caveat:" does not
  // count and the last line is incomplete JSON.
  writeFileSync(
    join(transcripts, 'a.jsonl'),
    [said('old'), said('add the\ncart'), said('Caveat: x'), '{cut'].join('\n'),
  )

  const os = systemWith(home)
  const processes = createProcessReaders(os)
  const { terminalShells } = createTerminalShells(processes, JARN_PID)
  const gather = (...blocked: string[]) =>
    gatherWorkContext(
      os,
      processes,
      terminalShells,
      testReader((path) => blocked.includes(path)),
    )
  const { summary } = await gather()
  // The label follows the order of FRAMEWORKS, not that of package.json, which is itself the one
  // dirty file. A repository without commits adds neither a branch nor a last commit, and the tab
  // without a known folder is not counted.
  expect(summary).toBe(
    'Most recent Claude Code session in ~/site (just now, next+vite, 1 dirty file) — recent topic: "add the cart". ' +
      'Open terminal tabs (2): Terminal in /code/Käse (idle); Terminal in /code/shop running npm.',
  )
  expect(existsSync(join(home, 'ran'))).toBe(false)
  expect((await gather(project, '/code/shop')).summary).toBe(
    'Open terminal tabs (1): Terminal in /code/Käse (idle).',
  )
})

test('ordinary callers share one read and its cache, and a fresh caller starts another', async () => {
  let reads = 0
  const get = createWorkContextCache(async () => ({
    sessions: [],
    terminals: [],
    supabaseProjects: [],
    summary: '',
    claudeCliCount: ++reads,
  }))
  // The two ordinary calls share read 1, and the fresh one starts read 2 although read 1 still
  // runs. The call after them finds the cache filled.
  await Promise.all([get(), get(), get({ fresh: true })])
  await get()
  expect(reads).toBe(2)
})

// The last column is the number of scripts sent. A tab that is busy, unknown or in Warp gets none,
// and the answer "OK" in capitals is no success.
test.each<[string, TtyState, string, string, number]>([
  ['Terminal', 'idle', 'ok\n', 'ok', 1],
  ['Terminal', 'idle', 'OK', 'error', 1],
  ['Terminal', 'busy', 'ok', 'busy', 0],
  ['Terminal', 'unknown', 'ok', 'error', 0],
  ['Warp', 'idle', 'ok', 'missing', 0],
])(
  'running a line in %s with a tab that is %s and the answer %j gives %s',
  async (app, state, answer, result, scripts) => {
    const sent: unknown[] = []
    const run = createShellRunner({
      osa: async (_script, args) => (sent.push(args) ? answer : null),
      isRunning: async () => true,
      ttyForegroundState: async () => state,
    })
    expect(await run({ app, tty: '/dev/ttys001' }, 'ls')).toBe(result)
    // The keys in front empty the line that the user may have begun.
    expect(sent).toEqual(Array(scripts).fill(['/dev/ttys001', '\x05\x15ls']))
  },
)

test.each([
  [['>_ OpenAI Codex (v1)', 'shop — claude — 80×24'], 'claude-code'],
  [['shop — codex — 80×24'], 'codex'],
  [['❯ \n────────\n  ⏸ manual mode on · ? for shortcuts'], 'claude-code'],
  [['  ⏵⏵ accept edits on (shift+tab to cycle)'], 'claude-code'],
  [['claude-notes — -zsh — 80×24', '$ which claude\n$', null], null],
])('the texts %j show the agent %s', (texts, agent) => {
  expect(codingAgentInText(texts)).toBe(agent)
})

// A line with an open ellipsis above the input box means work, even with a tip or a half-typed
// message below it. In the last case the ellipsis ends an ordinary message, so it must not count.
test.each([
  [
    '❯ go on\n\n✽ Fixing the test…\n  ⎿  Tip: Start small\n────────\n❯ half typed\n────────\n  ⏸ manual mode on',
    true,
  ],
  ['✻ Sketching… (3s · ↓ 12 tokens)\n────────\n❯ \n────────\n  esc to interrupt', true],
  ['● I read the file…\n\n✻ Cooked for 12s · done 9:49 AM\n────────\n❯ \n────────', false],
])('tells in %j whether the agent works', (text, expected) => {
  expect(codingAgentBusyInText([text])).toBe(expected)
})

test('prefers the agent in the home folder to a plain shell in the project, and ignores unrelated folders', () => {
  const shell = (cwd: string, command: string) => ({ app: 'Terminal', cwd, command })
  const shells = [shell('/tmp/x', 'codex'), shell('/Users/me/shop', ''), shell('/Users/me', 'codex')]
  expect(pickHostTerminal('/Users/me/shop', shells, 'codex')).toBe(shells[2])
})

test('reads an iTerm2 title that contains the separator, and skips a window number of 0', () => {
  // The title contains the separator, so it arrives as two fields that must be joined again.
  // Positions count from 1 in the listing and from 0 in the result.
  const line = (window: number) => [window, 1, 1, '/dev/ttys001', 'TRUE', 2, 0, 'a', 'b'].join('|~|')
  expect(parseItermSessionList(`${line(1)}\n${line(0)}`)).toEqual([
    {
      window: 0,
      tab: 0,
      session: 0,
      tty: '/dev/ttys001',
      title: 'a|~|b',
      current: true,
      tabs: 2,
      sessions: 1,
    },
  ])
})

test('tiles share their edges when the area does not divide evenly', () => {
  // Three windows need 2 columns and 2 rows. The inner edges fall at 10 + floor(50.5) = 60 and at
  // floor(25.5) = 25, so the second column and the second row take the spare pixel.
  expect(gridRects(3, { x: 10, y: 0, width: 101, height: 51 })).toEqual([
    { x: 10, y: 0, w: 50, h: 25 },
    { x: 60, y: 0, w: 51, h: 25 },
    { x: 10, y: 25, w: 50, h: 26 },
  ])
})
