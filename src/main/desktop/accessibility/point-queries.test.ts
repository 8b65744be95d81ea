/*
 * Checks both point queries against mocked routes: the daemon's two operations and the one-shot
 * helper. The main concern is which failures let a request go out a second time. A hit test only
 * reads, so it may be repeated after a timeout, while an action may already have been done and
 * must not be.
 */
import { expect, test, vi } from 'vitest'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createPointQueries } from './point-queries.ts'

/**
 * The queries decide by `reason`; `message` only supplies the error text, and an empty one falls
 * back to the reason.
 */
const failed = (reason: string, message = ''): AxRpcReply => ({
  ok: false,
  ms: 1,
  lane: 1,
  error: { code: 1, reason, message },
})

/**
 * The mocks are returned beside the queries that use them, so a test can still change a reply
 * after the setup.
 */
function setUp(name: 'darwin' | 'win32' = 'darwin') {
  const answers = (result: Record<string, unknown>) =>
    vi.fn(async (): Promise<AxRpcReply> => ({ ok: true, ms: 1, lane: 1, result }))
  const routes = {
    runHelperOnce: vi.fn(async (_args: readonly string[]) => ({
      stdout: '{"ok":true,"label":"Once"}',
      stderr: '',
    })),
    hitTest: answers({ label: 'Save', title: 7, pid: 7 }),
    axSemantic: answers({ hit: 'x' }),
  }
  return { ...routes, ...createPointQueries({ ...routes, os: { name }, axControlAllowed: () => true }) }
}

// 'unsupported' and 'unavailable' are in neither the definite nor the unconfirmed list, so the
// caller may try another way. For 'timeout' the daemon's message is dropped in favour of
// 'sent-unconfirmed'.
test.each<[string, string, object]>([
  ['aborted', 'stopped', { handled: true, result: { ok: false, error: 'stopped' } }],
  ['stale_target', '', { handled: true, result: { ok: false, error: 'stale_target' } }],
  ['unsupported', 'unknown-command', { handled: false, result: {} }],
  ['unavailable', 'Daemon unavailable', { handled: false, result: {} }],
  ['timeout', 'axsemantic timed out', { handled: true, result: { ok: false, error: 'sent-unconfirmed' } }],
])(
  'leaves an operation to another route only when it has not been done: %s',
  async (reason, message, outcome) => {
    const { axSemantic, runAxSemanticDaemon } = setUp()
    axSemantic.mockResolvedValue(failed(reason, message))
    expect(await runAxSemanticDaemon({ x: 1, y: 2 }, 'press')).toEqual(outcome)
  },
)

test('performs an element’s accessibility action on macOS', async () => {
  const { axSemantic, runAxSemanticDaemon } = setUp()
  const done = { handled: true, result: { ok: true, hit: 'x' } }
  expect(await runAxSemanticDaemon({ x: 1.6, y: 2.2 }, 'set-value', 'tea')).toEqual(done)
  // Coordinates are rounded before they are sent: 1.6 and 2.2 both become 2.
  expect(axSemantic).toHaveBeenCalledWith({ x: 2, y: 2 }, 'set-value', 'tea')
  expect(await setUp('win32').runAxSemanticDaemon({ x: 1, y: 2 }, 'press')).toEqual({
    handled: false,
    result: {},
  })
})

// Without a served failure the default answer applies, whose title 7 is left out because it isn't
// a string. A refusal is final, whereas 'timeout' and 'child_exit' move on to the one-shot helper,
// which answers 'Once'.
test.each<[AxRpcReply | undefined, object]>([
  [undefined, { ok: true, label: 'Save', pid: 7 }],
  [failed('permission_denied', 'input-unavailable'), { ok: false, error: 'input-unavailable' }],
  [failed('timeout'), { ok: true, label: 'Once' }],
  [failed('child_exit'), { ok: true, label: 'Once' }],
])('hit-tests a point, also when the daemon doesn’t answer: %j', async (served, hit) => {
  const { hitTest, runHitTestDaemon } = setUp()
  if (served) hitTest.mockResolvedValue(served)
  expect(await runHitTestDaemon({ x: 1, y: 2 })).toEqual(hit)
})

test('runs the helper once for a point on Windows', async () => {
  const { runHelperOnce, runHitTestDaemon } = setUp('win32')
  const hit = () => runHitTestDaemon({ x: 10.5, y: 20 })
  expect(await hit()).toEqual({ ok: true, label: 'Once' })
  // 10.5 is rounded up to 11, and the helper takes its arguments as strings.
  expect(runHelperOnce.mock.lastCall?.[0]).toEqual(['hittest', '11', '20'])
  runHelperOnce.mockResolvedValueOnce({ stdout: '{"ok":false,"error":"nothing-there"}', stderr: '' })
  expect(await hit()).toEqual({ ok: false, error: 'nothing-there' })
  // One-shot output must say `ok: true` itself; an object without it is a miss, although a daemon
  // result without it counts as a hit.
  runHelperOnce.mockResolvedValueOnce({ stdout: '{}', stderr: '' })
  expect(await hit()).toEqual({ ok: false })
  runHelperOnce.mockResolvedValueOnce({ stdout: 'Segmentation fault', stderr: '' })
  expect(await hit()).toEqual({ ok: false, error: 'hittest-failed' })
  // Only ENOENT is told apart as a missing helper; other failed runs end as 'hittest-failed'.
  runHelperOnce.mockRejectedValueOnce(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await hit()).toEqual({ ok: false, error: 'ax-missing' })
})
