/*
 * Tests how a prompt is handed to a coding agent: the cleaning of the text, the brief around it,
 * the shell line that starts the agent, the project's folder and the choice of a terminal tab.
 * Folders, files and the shell are real, inside a temporary home folder. The terminals are
 * replaced by plain objects whose answers each case sets.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, win32 } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { withBrief, withoutBrief } from '../../../shared/coding/hand-off-brief.ts'
import type { PsRow } from '../../desktop/terminals/processes.ts'
import { canContinueClaude, createHandOff } from './hand-off.ts'
import { freshFolder, projectFolder } from './project-folders.ts'
import { cleanHandoffPrompt } from './prompts.ts'
import { terminalHandoffCommand } from './start-command.ts'
import { type StartDeps, startInProject } from './start-in-project.ts'

// Control characters go, while the tab and the line break stay. Only the escape character is
// removed from "\x1b[2J", so "[2J" remains as text. A prompt that begins with "--" gets a line in
// front, so that an agent can't read it as an option. Blank text and values that aren't strings
// give null.
it.each([
  ['a\r\nb\0\x1b[2J\tc ', 'a\nb[2J\tc'],
  ['--help me', 'Task:\n--help me'],
  [' \n', null],
  [7, null],
])('cleans the prompt %j', (raw, prompt) => {
  expect(cleanHandoffPrompt(raw)).toBe(prompt)
})

// The angle brackets of the project's name are dropped, so "shop<b>" appears as "shopb". Taking
// the brief off again must give back exactly the user's words, and must leave a text that has no
// brief as it is.
it('names the project in the brief, which the user does not see in their prompt', () => {
  const prompt = withBrief('existing', 'Add a page', 'shop<b>')
  expect(prompt).toMatch(/existing project \(shopb\), .*\n\nAdd a page$/s)
  const repair = withBrief('existing', 'Fix the login page', 'shop')
  expect(repair).toContain('~/.jarn-undo')
  expect(withoutBrief(repair)).toBe('Fix the login page')
  const shown = [prompt, withBrief('root', 'Add a page', ''), 'Add a page'].map(withoutBrief)
  expect(shown).toEqual(['Add a page', 'Add a page', 'Add a page'])
})

// The last case contains "down" only within "drop-down", which must not count as a site that is
// down.
it.each([
  ['My site is down, please get it back up', true],
  ["The app can't connect to the database", true],
  ['The website gives a 404', true],
  ['Build a page with a drop-down menu', false],
])('tells an agent that gets "%s" to keep its work undoable: %s', (ask, isTold) => {
  expect(withBrief('existing', ask, 'shop').includes('~/.jarn-undo')).toBe(isTold)
})

it('gives the agent the whole prompt as one argument, and says when it is not installed', () => {
  const home = tempFolder()
  // The apostrophe would end a single-quoted shell string, so this also checks how the folder is
  // quoted.
  const dir = join(home, "it's a shop")
  mkdirSync(dir)
  const promptFile = join(home, 'prompt.txt')
  // Holds what a shell would otherwise interpret: both kinds of quotes, a variable, a line break,
  // backticks, an ampersand and a backslash.
  const prompt = 'Keep "it" $simple;\nrun `ls` & \\n it\'s'
  function run(agent: 'claude-code' | 'codex'): string {
    // Written anew for each run, because the command removes the file, also when the agent is
    // missing.
    writeFileSync(promptFile, prompt)
    const line = terminalHandoffCommand({ agent, dir, promptFile, continueSession: true })
    // A small PATH and a temporary HOME keep the result from depending on agents in the real home
    // folder.
    const env = { HOME: home, PATH: '/usr/bin:/bin' }
    const printed = execFileSync('/bin/sh', ['-c', line], { encoding: 'utf8', env })
    expect(existsSync(promptFile)).toBe(false)
    return printed
  }
  expect(run('claude-code')).toMatch(/^Claude Code is not installed/)
  const bin = join(home, '.local/bin')
  mkdirSync(bin, { recursive: true })
  // Prints its folder and then each argument with a bar after it. A prompt that the shell had
  // split would show more bars than the two expected.
  writeFileSync(join(bin, 'claude'), '#!/bin/sh\npwd; printf "%s|" "$@"\n')
  chmodSync(join(bin, 'claude'), 0o755)
  expect(run('claude-code')).toBe(`${dir}\n--continue|${prompt}|`)
  // The claude file exists by now, so this shows that each agent is looked up by its own name.
  expect(run('codex')).toMatch(/^Codex is not installed/)
})

// Only "sdk-cli" is passed over. One other session in the folder is enough, and a session without
// an entrypoint counts as one that can be continued.
it.each([
  ['no session', [], false],
  ['a session of a script', ['sdk-cli'], false],
  ['sessions of an editor and of the terminal', ['sdk-ts', 'cli'], true],
  ['a session that does not tell', [undefined], true],
])('continues in a folder with %s: %s', async (_name, entrypoints, expected) => {
  const home = tempFolder()
  // The folder's name is the project's path with each slash turned into a hyphen: "/code/shop"
  // gives "-code-shop".
  const folder = join(home, '.claude/projects/-code-shop')
  mkdirSync(folder, { recursive: true })
  for (const [index, entrypoint] of entrypoints.entries()) {
    // The first row is 20,000 characters long and has no entrypoint, so the answer can't come from
    // the first row or from a short piece at the start of the file.
    const rows = [
      { type: 'queue-operation', content: 'a'.repeat(20_000) },
      { type: 'user', entrypoint },
    ]
    writeFileSync(join(folder, `${index}.jsonl`), rows.map((row) => JSON.stringify(row)).join('\n'))
  }
  expect(await canContinueClaude(home, '/code/shop')).toBe(expected)
})

it('removes the prompt of an agent that did not start', async () => {
  const home = tempFolder()
  let file = ''
  const handOff = createHandOff({
    os: { name: 'win32', path: win32, homeFolder: home },
    terminals: {} as Parameters<typeof createHandOff>[0]['terminals'],
    // Stands for a start that fails. It reads the file first, which proves that the prompt was
    // written before the start and removed only after the failure.
    async startOnWindows({ promptFile = '' }) {
      file = promptFile
      expect(readFileSync(file, 'utf8')).toBe('Add a page')
      return { ok: false, error: 'terminal' }
    },
  })
  const request = { agent: 'codex', dir: home, brief: 'Add a page' } as const
  expect(await handOff(request, async () => ({ ok: false }))).toEqual({ ok: false, error: 'terminal' })
  expect(existsSync(file)).toBe(false)
})

it('accepts only folders inside the home folder, and numbers a new one', async () => {
  const home = tempFolder()
  mkdirSync(join(home, 'code'))
  expect(await projectFolder('~/code/', home)).toBe(join(home, 'code'))
  // The home folder itself and the root are refused, and so is a path that leaves the home folder
  // once its dots are resolved. "~/none" lies inside it but doesn't exist.
  for (const path of ['~', '/', '~/code/../..', '~/none', ''])
    expect(await projectFolder(path, home)).toBeNull()
  // The calls run one after another, which matters: both texts shorten to "a-shop", and the second
  // gets its number because the first has taken the name.
  const names = [
    await freshFolder('A shop!', home),
    await freshFolder('a shop', home),
    await freshFolder('', home),
  ]
  expect(names).toEqual(['a-shop', 'a-shop-2', 'new-project'].map((name) => join(home, 'Documents', name)))
})

const tabIn = (cwd: string, number: number, idle = true) => ({
  app: 'Terminal',
  tty: `/dev/ttys00${number}`,
  cwd,
  idle,
})
/**
 * Equal pgid and tpgid put the process in the foreground of its terminal. The tty has no "/dev/"
 * here, unlike that of a tab, so the code under test has to match the two forms.
 */
const agentOn = (tty: string): PsRow => ({ pid: 50, ppid: 1, pgid: 50, tpgid: 50, tty, comm: 'claude' })

/** `ran` is the answer of the tab's shell; `rows` are the processes, before and after it. */
function start(
  tabs: ReturnType<typeof tabIn>[],
  {
    ran = 'ok',
    before = [],
    after = [],
  }: {
    ran?: 'ok' | 'busy' | 'error'
    before?: PsRow[]
    after?: PsRow[]
  } = {},
) {
  // No tab in the cases uses ttys009, so this tty in a result means that a new window was opened.
  const openWindow = vi.fn(async () => ({ ok: true, tty: '/dev/ttys009', app: 'Terminal' }) as const)
  const deps = {
    terminals: {
      terminalShellTabs: async () => tabs,
      runInShellTab: async () => ran,
      // Follows from the rows after the attempt, so a case can't claim an idle terminal with an
      // agent in it.
      ttyForegroundState: async () => (after.length > 0 ? 'busy' : 'idle'),
      processes: {
        all: async () => before,
        onTty: async () => after,
        // Process 50 is the one that agentOn makes, so each such agent counts as working in
        // /code/shop.
        folders: async () => new Map([[50, '/code/shop']]),
      },
    },
    raise: async () => ({ ok: true }),
    hasTranscript: async () => false,
    openWindow,
  } as unknown as StartDeps
  return startInProject({ agent: 'claude-code', dir: '/code/shop' }, deps)
}

// Two idle tabs leave open which one is meant, so neither is used. An "error" from the tab's shell
// is not final: when an agent is then found on that tty, the start counts as done, and a second
// agent must not be opened. One running agent is brought to the front instead, while several are
// only reported.
it.each([
  [
    'the one idle tab of the folder',
    [tabIn('/code/shop', 1), tabIn('/code', 2)],
    {},
    { tty: '/dev/ttys001' },
  ],
  [
    'a new window beside two idle tabs',
    [tabIn('/code/shop', 1), tabIn('/code/shop', 2)],
    {},
    { tty: '/dev/ttys009' },
  ],
  ['a new window when the tab got busy', [tabIn('/code/shop', 1)], { ran: 'busy' }, { tty: '/dev/ttys009' }],
  [
    'the tab whose script timed out after it typed the line',
    [tabIn('/code/shop', 1)],
    { ran: 'error', after: [agentOn('ttys001')] },
    { tty: '/dev/ttys001' },
  ],
  [
    'nothing beside a running agent',
    [tabIn('/code/shop', 1)],
    { before: [agentOn('ttys003')] },
    { ok: false, error: 'session-running', raised: true },
  ],
  [
    'nothing beside several running agents',
    [],
    { before: [agentOn('ttys003'), agentOn('ttys004')] },
    { ok: false, error: 'several-sessions' },
  ],
] as const)('starts an agent in %s', async (_name, tabs, given, expected) => {
  // The cases are readonly, so the spreads make copies that fit the parameters. toMatchObject
  // compares just the properties that a case names.
  expect(await start([...tabs], { ...given } as Parameters<typeof start>[1])).toMatchObject(expected)
})
