/*
 * Checks the path of a call through the projects tool: finding the action, finding the folder,
 * asking the user and running. Two small operations share one run mock, so its call count shows
 * whether anything was carried out, whichever action was called.
 */
import { expect, it, vi } from 'vitest'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { projectsTool } from './projects-tool.ts'

/**
 * The operation read has no question, while change always asks one. The mocked whileAllowed runs
 * its work at once, so a call to it can be counted without altering the result.
 */
function setUp() {
  const run = vi.fn(async ({ folder }: { folder: string }) => ({ ok: true, out: `done in ${folder}` }))
  const tool = projectsTool({
    operations: { read: { run }, change: { question: () => 'Change the shop?', run } },
    projectFolder: async (asked) =>
      asked === 'shop' ? { ok: true, root: '/code/shop' } : { ok: false, why: 'not available' },
  })
  const whileAllowed = vi.fn(async (work: () => unknown) => work())
  const call = (action: string, target: string, confirm?: ToolRunContext['confirm']) =>
    tool.run({
      step: loopStep('projects', { action, target }),
      situation: { front: { app: 'Notes' } },
      signal: new AbortController().signal,
      confirm,
      whileAllowed,
    } as unknown as ToolRunContext)
  return { run, call, whileAllowed }
}

// An answer of undefined marks the cases in which confirm must not be called at all; null stands
// for a user who has not answered yet. The action toString must be refused although every plain
// object inherits a member of that name.
it.each([
  ['read', 'shop', undefined, { ok: true, out: 'done in /code/shop' }],
  ['read', 'attic', undefined, { error: 'not_found', out: 'attic is not available' }],
  ['read', '', undefined, { error: 'ambiguous', out: 'the project is not available' }],
  ['toString', 'shop', undefined, { error: 'bad_action' }],
  ['change', 'shop', true, { ok: true }],
  ['change', 'shop', false, { error: 'declined' }],
  ['change', 'shop', null, { error: 'needs_user', data: { question: 'Change the shop?' } }],
])('runs "%s" on %s when the user answers %s', async (action, target, answer, receipt) => {
  const { run, call, whileAllowed } = setUp()
  const confirm = vi.fn(async () => answer!)
  expect(await call(action, target, confirm)).toMatchObject(receipt)
  expect(confirm).toHaveBeenCalledTimes(answer === undefined ? 0 : 1)
  // Expected receipts carry ok only where the operation should have run, so the key doubles as the
  // marker for it.
  expect(run).toHaveBeenCalledTimes('ok' in receipt ? 1 : 0)
  // What the user has just allowed may take its time.
  expect(whileAllowed).toHaveBeenCalledTimes(answer === true ? 1 : 0)
})
