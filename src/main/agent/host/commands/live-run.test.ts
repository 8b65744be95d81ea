/*
 * Runs real shell lines and real git through `liveRunTool`, inside a temporary home folder that
 * each case builds afresh. Only the project lookups, the guard, the log and the work context are
 * stubs, while the toolchain and the command policy are the real ones. The cases cover which lines
 * run, which are refused, and which repository settings keep git from starting. The last one tests
 * `createExecOut` on its own.
 */
import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, posix } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { runTool } from '../../../../platform/run-tool.ts'
import type { ActiveWorkContext } from '../../../../shared/coding/work-context.ts'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { createToolchain } from '../../../desktop/toolchain/toolchain.ts'
import { createCommandPolicy } from '../../../safety/commands/policy.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { createExecOut } from './exec-out.ts'
import { liveRunTool } from './live-run.ts'

// Each line names only the test's own home folder, so it is harmless even when the policy fails.
function fixture() {
  const home = tempFolder()
  // One file each in a project, in the blocked folder and in Jarn's own data folder. All hold a
  // single line, which is why `wc -l` answers 1 below.
  for (const path of ['shop/a.txt', 'Private/pin.txt', 'data/token']) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), 'apples\n')
  }
  // Reaches the blocked folder under a name that does not look blocked.
  symlinkSync(join(home, 'Private'), join(home, 'link'))
  const git = (...args: string[]) => execFileSync('git', args, { cwd: join(home, 'shop') })
  git('init', '-q')
  // The folder is called plants but the project garden, so only `findRoot` can lead there.
  git('init', '-q', join(home, 'plants'))
  const os = {
    name: 'linux',
    homeFolder: home,
    temporaryRoots: [],
    path: posix,
    run: runTool,
    spawn,
  } as unknown as OperatingSystem
  const toolchain = createToolchain({ os, env: { HOME: home, SHELL: '/bin/bash' } })
  const tool = liveRunTool({
    os,
    userData: join(home, 'data'),
    toolchain,
    commandPolicy: createCommandPolicy({ os, env: {}, blockedFolders: () => [join(home, 'Private')] }),
    // Names the same folder as `blockedFolders` above, so that the policy and the path checks
    // agree.
    isBlockedPath: (path) => path.startsWith(join(home, 'Private')),
    log: { append() {} },
    getActiveWorkContext: async () =>
      ({ sessions: [], terminals: [{ cwd: join(home, 'shop') }] }) as unknown as ActiveWorkContext,
    projects: {
      guarded: {
        // An empty string means that no guard applies. Nothing is ever granted here, so all paths
        // under Documents are refused, though the folder is never created.
        folderOf: (path) => (path.startsWith(join(home, 'Documents')) ? join(home, 'Documents') : ''),
        isGranted: async () => false,
      },
      // Finds the word inside a phrase, so "the shop project" works as well as "shop".
      findFolder: async (name) => (/\bshop\b/.test(name) ? join(home, 'shop') : null),
      // Any name but garden is not found, the empty one included, even though a terminal stands in
      // shop.
      findRoot: async (project) =>
        project === 'garden'
          ? { ok: true, root: join(home, 'plants'), via: 'named', asked: project }
          : { ok: false, reason: 'not-found', line: `I couldn't find a project called ${project}.` },
    },
  })
  const run = (text: string, cwd?: string) =>
    tool.run({
      step: loopStep('run', { text, input: { cwd } }),
      situation: { front: { app: 'Notes' } },
      signal: new AbortController().signal,
    } as ToolRunContext)
  return { home, git, run, execOut: createExecOut(os, toolchain) }
}

// Only the listed fields of a receipt are compared. An exit code of 1 is not enough to fail:
// `grep` without a match exits with 1 and is still ok, whereas `cat` on a missing file is
// `command_failed`.
it.each([
  ['cat *.txt | wc -l', '~/shop', { ok: true, out: '1' }],
  ['git status --short', 'the shop project', { ok: true, out: '?? a.txt' }],
  ["find ~/shop -name '*.txt' -mtime -30", '', { ok: true, out: expect.stringMatching(/a\.txt$/) }],
  ['cd ~/shop && git status --short', '', { ok: true, out: '?? a.txt' }],
  ["find . -name '*.txt' | xargs wc -l", 'shop', { ok: true, out: expect.stringContaining('a.txt') }],
  ["find . -name '*.txt' -exec ls {} +", 'shop', { ok: true, out: './a.txt' }],
  ["python3 -c 'print(6 * 7)'", '', { ok: true, out: '42' }],
  ['grep pears a.txt', 'shop', { ok: true, out: '(no output)' }],
  ['cat missing.txt', '', { error: 'command_failed', out: expect.stringMatching(/^\(exit 1\)/) }],
  ['tasklist /v', '', { error: 'missing_tool' }],
  ['git status --short', 'garden', { ok: true }],
  ['git status', 'attic', { error: 'not_found', out: expect.stringContaining('called attic') }],
  ['git status', '~/Documents/thesis', { error: 'not_found', out: expect.stringContaining('not open') }],
  ['git status', '~', { error: 'not_found' }],
  ['git status', '', { error: 'not_found' }],
  ['ls', '~/link', { error: 'not_allowed' }],
  ['cat link/pin.txt', '', { error: 'not_allowed', out: expect.stringContaining('a folder you blocked') }],
  ['cat ../data/token', 'shop', { error: 'not_allowed' }],
  ['cat ../da*/tok*', 'shop', { error: 'not_allowed' }],
  ['grep -r apples ../data', 'shop', { error: 'not_allowed' }],
])('answers %j in %j', async (line, cwd, receipt) =>
  expect(await fixture().run(line, cwd)).toMatchObject(receipt),
)

// Some of these lines would write, and others only read but wrap git in another command or point
// it at another folder. Those are refused as well, although a plain `git status` in shop runs.
it.each([
  'rm a.txt',
  'echo x > a.txt',
  'sed -i s/a/b/ a.txt',
  'sort -o a.txt /dev/null',
  'ls $(rm a.txt)',
  'find . -name a.txt -exec rm {} +',
  'git add a.txt',
  'git -C .. status',
  'cd .. && git status',
  'nice git status',
  'echo $(git status)',
  'sh -c "git status"',
  'npm install',
  'gh pr checkout 1',
  `python3 -c "open('a.txt','w')"`,
])('does not run %j, which is no plain read', async (line) => {
  const { home, run } = fixture()
  expect(await run(line, 'shop')).toMatchObject({ error: 'not_allowed' })
  // For the lines that would change or remove the file, this shows that they were refused before
  // they ran, not after.
  expect(readFileSync(join(home, 'shop/a.txt'), 'utf8')).toBe('apples\n')
})

// By default git quotes such a name and writes ä as \303\244, so the plain name appears only when
// that quoting is turned off.
it('lists a file with an umlaut under its own name', async () => {
  const { home, run } = fixture()
  writeFileSync(join(home, 'shop/Käse.txt'), '')
  expect((await run('git status --short', 'shop')).out).toContain('?? Käse.txt')
})

it("starts no program that a repository's own settings name", async () => {
  const { home, git, run } = fixture()
  // Without a staged file `git diff --cached` would have nothing to compare and would not call an
  // external diff.
  git('add', 'a.txt')
  // This setting does not block the line, so `git status` really runs and must not start the
  // command. The external diff below is refused outright instead.
  git('config', 'core.fsmonitor', 'touch ran')
  expect(await run('git status', 'shop')).toMatchObject({ ok: true })
  git('config', 'diff.external', 'touch ran')
  expect(await run('git diff --cached', 'shop')).toMatchObject({ error: 'not_allowed' })
  // Either command would have left this file behind.
  expect(existsSync(join(home, 'shop/ran'))).toBe(false)
})

it.each([
  ['man.viewer', 'evil', false],
  ['filter.lfs.clean', 'git-lfs clean -- %f\ntouch ran', false],
  ['diff.a\u2028b.textconv', 'touch ran', false],
  ['core.alternateRefsCommand', 'touch ran', false],
  ['filter.lfs.clean', 'git-lfs clean -- %f', true],
  ['filter.lfs.required', 'true', true],
])('with the setting %j = %j, reading the repository is allowed: %s', async (key, value, ok) => {
  const { git, run } = fixture()
  git('config', key, value)
  expect(await run('git status', 'shop')).toMatchObject(ok ? { ok } : { error: 'not_allowed' })
})

it("checks a submodule's settings too, and refuses when it cannot", async () => {
  const { git, run } = fixture()
  git('init', '-q', 'lib')
  // Git refuses to add a nested repository that has no commit. The identity is given here because
  // the machine may have none set.
  git('-C', 'lib', '-c', 'user.name=a', '-c', 'user.email=a@b.c', 'commit', '--allow-empty', '-qm', 'first')
  git('add', '--no-warn-embedded-repo', 'lib')
  // The index holds lib but no .gitmodules names its path, so git cannot walk the submodules and
  // their settings stay unread.
  expect(await run('git status', 'shop')).toMatchObject({ error: 'not_allowed' })
  git('config', '-f', '.gitmodules', 'submodule.lib.path', 'lib')
  expect(await run('git status', 'shop')).toMatchObject({ ok: true })
  // The setting lives in lib alone, so only the submodule listing can find it.
  git('-C', 'lib', 'config', 'filter.x.clean', 'touch ran')
  expect((await run('git status', 'shop')).out).toContain('filter.x.clean')
})

it('tells a missing program, an exit code and a time-out apart', async () => {
  const { execOut } = fixture()
  expect(await execOut('/no/such/program', [], 20_000)).toBeNull()
  // Neither `printf` ends its output with a newline, so the one between a and b comes from joining
  // stdout and stderr.
  expect(await execOut('/bin/sh', ['-c', 'printf a; printf b >&2; exit 2'], 20_000)).toEqual({
    out: 'a\nb',
    code: 2,
  })
  expect(await execOut('/bin/sleep', ['60'], 500)).toEqual({ out: '(stopped after 1s)', code: 1 })
})
