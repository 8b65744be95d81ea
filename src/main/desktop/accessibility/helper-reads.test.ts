/*
 * Checks that no helper runs without the user's permission, and how the error of a run becomes the
 * facts of a report.
 */
import { expect, test, vi } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { axExitFacts, createReadHelper } from './helper-reads.ts'

test('reads nothing while the user has switched that off', async () => {
  const runHelper = vi.fn(async () => ({ stdout: 'served', stderr: '' }))
  const read = (allowed: boolean) =>
    createReadHelper({ runHelper, axControlAllowed: () => allowed })(['focused'], { timeout: 5 })
  await expect(read(false)).rejects.toThrow('input-unavailable')
  // This has to be checked before the permitted read below, which does call the mock.
  expect(runHelper).not.toHaveBeenCalled()
  expect(await read(true)).toBe('served')
})

test.each([
  [new HelperRunError('x', { code: 3, signal: null }), { code: '3', signal: 'none', killed: false }],
  [
    new HelperRunError('x', { code: 'ENOENT', killed: true, signal: 'SIGKILL' }),
    { code: 'ENOENT', signal: 'SIGKILL', killed: true },
  ],
  [undefined, { code: 'none', signal: 'none', killed: false }],
])('describes how a run ended: %o', (error, facts) => {
  // `killMs` arrives through the extra facts. An undefined error must still give a full set of
  // facts, with 'none' for the code and the signal.
  expect(axExitFacts(error, 'dump', 12, { killMs: 9 })).toEqual({
    subcommand: 'dump',
    elapsedMs: 12,
    killMs: 9,
    ...facts,
  })
})
