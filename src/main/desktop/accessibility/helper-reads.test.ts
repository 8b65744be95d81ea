import { expect, test, vi } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { axExitFacts, createReadHelper } from './helper-reads.ts'

function setUp() {
  const gate = { open: true }
  const runHelper = vi.fn(async () => ({ stdout: 'served', stderr: '' }))
  const runHelperOnce = vi.fn(async () => ({ stdout: 'once', stderr: '' }))
  const readHelper = createReadHelper({ runHelper, runHelperOnce, axControlAllowed: () => gate.open })
  return { gate, runHelper, runHelperOnce, read: () => readHelper(['focused'], { timeout: 5 }) }
}

test('reads once more when the helper died at it, and not when it was too slow', async () => {
  const { runHelper, runHelperOnce, read } = setUp()
  expect(await read()).toBe('served')
  runHelper.mockRejectedValueOnce(new HelperRunError('gone', { reason: 'child_exit' }))
  expect(await read()).toBe('once')
  runHelper.mockRejectedValueOnce(new HelperRunError('too slow', { reason: 'timeout', killed: true }))
  await expect(read()).rejects.toThrow('too slow')
  expect(runHelperOnce).toHaveBeenCalledOnce()
})

test('reads nothing while the user has that switched off', async () => {
  const { gate, runHelper, runHelperOnce, read } = setUp()
  runHelper.mockImplementationOnce(async () => {
    gate.open = false
    throw new HelperRunError('gone', { reason: 'child_exit' })
  })
  await expect(read()).rejects.toThrow('gone')
  await expect(read()).rejects.toThrow('input-unavailable')
  expect([runHelper.mock.calls.length, runHelperOnce.mock.calls.length]).toEqual([1, 0])
})

test.each([
  [new HelperRunError('x', { code: 3, signal: null }), { code: '3', signal: 'none', killed: false }],
  [
    new HelperRunError('x', { code: 'ENOENT', killed: true, signal: 'SIGKILL' }),
    { code: 'ENOENT', signal: 'SIGKILL', killed: true },
  ],
  [undefined, { code: 'none', signal: 'none', killed: false }],
])('tells how a run ended: %o', (error, facts) => {
  expect(axExitFacts(error, 'dump', 12, { killMs: 9 })).toEqual({
    subcommand: 'dump',
    elapsedMs: 12,
    killMs: 9,
    ...facts,
  })
})
