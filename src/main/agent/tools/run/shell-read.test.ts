/*
 * Checks which repository shellRead asks for, and how it runs lines on Windows. The dependencies
 * are fakes with just the members that the tested path reaches, so a new call in shellRead can
 * require another one here. No shell or program is started.
 */
import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { RunDeps } from './deps.ts'
import { shellRead } from './shell-read.ts'

// The folder in the step's input beats the one in the line. "cd src" is relative and names no
// known place, so the focused project is asked for instead.
it.each([
  ['cd ~/shop && git log', undefined, '~/shop'],
  ['cd "/work/my shop"; git status', undefined, '/work/my shop'],
  ['git -C ~/shop log', undefined, '~/shop'],
  ['cd ~/shop && git log', '~/blog', '~/blog'],
  ['cd src && git log', undefined, 'garden'],
])('reads %j with the folder %j in the repository %s', async (text, cwd, asked) => {
  // The refusal ends shellRead as soon as the folder has been asked for, so these dependencies
  // need no policy and no execOut.
  const gitRoot = vi.fn(async () => ({ ok: false, why: 'not there' }) as const)
  const deps = { os: { name: 'darwin' }, toolchain: { async primeLoginPath() {} }, gitRoot }
  const situation = { front: { app: 'Notes' }, focus: [{ id: 'project:garden' }] }
  const context = { step: loopStep('run', { text, input: { cwd } }), situation }
  await shellRead(deps as unknown as RunDeps, text, context as unknown as ToolRunContext)
  expect(gitRoot).toHaveBeenCalledWith(asked)
})

// Null marks a line that is refused as unsupported. The quoted search must arrive as one argument,
// without its quotes.
it.each([
  ['git log -3 --format="%s"', null],
  ['gh pr list --search "is:open label:bug"', ['gh', 'pr', 'list', '--search', 'is:open label:bug']],
  ['git log HEAD~2..main', ['git', 'log', 'HEAD~2..main']],
  ['git status | cat', null],
  ['git log ~/shop', null],
  ['type a.txt', null],
])('on Windows, runs %j without a shell as %j', async (text, words) => {
  const execOut = vi.fn(async () => ({ out: 'fine', code: 0 }))
  const deps = {
    os: { name: 'win32' },
    toolchain: {
      async primeLoginPath() {},
      // Returning the name unchanged lets the calls below be compared with the words of the line.
      resolveExecutable: (name: string) => name,
      backgroundEnvironment: () => ({}),
    },
    gitRoot: async () => ({ ok: true, root: 'C:\\shop' }),
    riskyGitSetting: async () => null,
    judgeRead: () => ({ verdict: 'allow', reason: '' }),
    execOut,
  }
  const context = { step: loopStep('run', { text, input: { cwd: 'shop' } }) }
  const receipt = await shellRead(deps as unknown as RunDeps, text, context as unknown as ToolRunContext)
  expect(receipt).toMatchObject(words ? { ok: true, out: 'fine' } : { error: 'unsupported' })
  // The time limit and the options are dropped from each call. For a refused line the empty list
  // proves that nothing was run.
  expect(execOut.mock.calls.map(([program, args]: unknown[]) => [program, ...(args as string[])])).toEqual(
    words ? [words] : [],
  )
})
