import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { RunDeps } from './deps.ts'
import { shellRead } from './shell-read.ts'

it.each([
  ['cd ~/shop && git log', undefined, '~/shop'],
  ['cd "/work/my shop"; git status', undefined, '/work/my shop'],
  ['git -C ~/shop log', undefined, '~/shop'],
  ['cd ~/shop && git log', '~/blog', '~/blog'],
  ['cd src && git log', undefined, 'garden'],
])('reads %j with the folder %j in the repository %s', async (text, cwd, asked) => {
  const gitRoot = vi.fn(async () => ({ ok: false, why: 'not there' }) as const)
  const deps = { os: { name: 'darwin' }, toolchain: { async primeLoginPath() {} }, gitRoot }
  const situation = { front: { app: 'Notes' }, focus: [{ id: 'project:garden' }] }
  const context = { step: loopStep('run', { text, input: { cwd } }), situation }
  await shellRead(deps as unknown as RunDeps, text, context as unknown as ToolRunContext)
  expect(gitRoot).toHaveBeenCalledWith(asked)
})
