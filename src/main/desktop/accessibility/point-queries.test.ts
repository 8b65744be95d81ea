import { expect, test, vi } from 'vitest'
import type { AxRpcReply } from '../helper/daemon-protocol.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createPointQueries } from './point-queries.ts'

function setUp(name: 'darwin' | 'win32' = 'darwin') {
  const readHelper = vi.fn(async (_args: readonly string[]) => '{"ok":true,"label":"Save","pid":7}')
  const axSemantic = vi.fn(
    async (): Promise<AxRpcReply> => ({ ok: true, ms: 1, lane: 1, result: { hit: 'x' } }),
  )
  return { readHelper, axSemantic, ...createPointQueries({ os: { name }, readHelper, axSemantic }) }
}

test.each<[string, string, object]>([
  ['aborted', 'stopped', { handled: true, result: { ok: false, error: 'stopped' } }],
  ['stale_target', '', { handled: true, result: { ok: false, error: 'stale_target' } }],
  ['unsupported', 'unknown-command', { handled: false, result: {} }],
  ['unavailable', 'Daemon unavailable', { handled: false, result: {} }],
  ['timeout', 'axsemantic timed out', { handled: true, result: { ok: false, error: 'sent-unconfirmed' } }],
])(
  'leaves an operation to another road only when it has not been done: %s',
  async (reason, message, outcome) => {
    const { axSemantic, runAxSemanticDaemon } = setUp()
    axSemantic.mockResolvedValue({ ok: false, ms: 1, lane: 1, error: { code: 1, reason, message } })
    expect(await runAxSemanticDaemon({ x: 1, y: 2 }, 'press')).toEqual(outcome)
  },
)

test('has an element on a Mac do something by itself', async () => {
  const { axSemantic, runAxSemanticDaemon } = setUp()
  const done = { handled: true, result: { ok: true, hit: 'x' } }
  expect(await runAxSemanticDaemon({ x: 1.6, y: 2.2 }, 'set-value', 'tea')).toEqual(done)
  expect(axSemantic).toHaveBeenCalledWith({ x: 2, y: 2 }, 'set-value', 'tea')
  expect(await setUp('win32').runAxSemanticDaemon({ x: 1, y: 2 }, 'press')).toEqual({
    handled: false,
    result: {},
  })
})

test('tells what is under a point', async () => {
  const { readHelper, runHitTestDaemon } = setUp()
  const hit = () => runHitTestDaemon({ x: 10.5, y: 20 })
  expect(await hit()).toEqual({ ok: true, label: 'Save', pid: 7 })
  expect(readHelper.mock.lastCall?.[0]).toEqual(['hittest', '11', '20'])
  readHelper.mockResolvedValueOnce('{"ok":false,"error":"nothing-there"}')
  expect(await hit()).toEqual({ ok: false, error: 'nothing-there' })
  readHelper.mockResolvedValueOnce('Segmentation fault')
  expect(await hit()).toEqual({ ok: false, error: 'hittest-failed' })
  readHelper.mockRejectedValueOnce(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await hit()).toEqual({ ok: false, error: 'ax-missing' })
})
