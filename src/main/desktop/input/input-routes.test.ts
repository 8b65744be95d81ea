/*
 * Tests the gate and error reporting of helper commands on the Windows route, where each command
 * goes to a fake helper. A command is refused before it is sent if input is stopped, control is
 * not allowed or the helper is missing. After sending, the reply or the thrown error is turned
 * into a result, and the time of the input is recorded.
 */
import { expect, test, vi } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { withActionScope } from './action-scope.ts'
import { inputForTests } from './input.testing.ts'

test('runs a helper command and records what it clicked', async () => {
  const hit = { role: 'AXButton', label: 'Send' }
  const { routes, asked } = inputForTests('win32', () => ({ ok: true, via: 'input', hit }))
  // The reply's role comes back in lower case, both in the hit and in the receipt that the action
  // scope adds to the result.
  const receipt = { role: 'axbutton', label: 'Send' }
  const handler = withActionScope('execAction', vi.fn(), vi.fn())(() => routes.runAx(['clickat', '1', '2']))
  expect(await handler({}, {})).toMatchObject({ ok: true, via: 'input', hit: receipt, receipt })
  expect(asked).toEqual(['clickat 1 2'])
})

test.each<[error: string, change: (input: ReturnType<typeof inputForTests>) => void]>([
  ['aborted', ({ cancel }) => cancel.cancelSynthInput()],
  ['input-unavailable', ({ settings }) => Object.assign(settings, { axControl: false })],
  ['ax-missing', ({ settings }) => Object.assign(settings, { helper: null })],
])('sends nothing to the helper when input is refused: %s', async (error, change) => {
  // Each case changes one condition after setup, which works because the routes read the
  // conditions anew for every command.
  const input = inputForTests('win32')
  change(input)
  expect(await input.routes.runAx(['keys', 'a'])).toEqual({ ok: false, error })
  expect(input.asked).toEqual([])
})

// A stop outranks the helper's own error. ABORT_ERR alone does not count as a stop: without an
// aborted signal it is reported as a failed command.
test.each([
  ['a stop meanwhile', new HelperRunError('gone', { code: 1 }), true, 'aborted'],
  [
    'input that was dropped unsent',
    new HelperRunError('new ask', { code: 'ABORT_ERR', stdout: '{"error":"dropped"}' }),
    false,
    'ax typeraw failed (ABORT_ERR)',
  ],
])('reports %s', async (_, error, stopped, told) => {
  const { routes, cancel } = inputForTests('win32', () => {
    if (stopped) cancel.cancelSynthInput()
    throw error
  })
  expect(await routes.runAx(['typeraw', 'Hi'])).toEqual({ ok: false, error: told })
})

test('reports while Jarn itself is sending input', async () => {
  // Left unresolved to keep the command in flight while the test looks at the state.
  const { promise, resolve } = Promise.withResolvers<object>()
  const { routes } = inputForTests('win32', () => promise)
  expect([routes.synthInputHot(), routes.lastSynthInputAt()]).toEqual([false, 0])
  const run = routes.runAx(['clickat', '1', '2'])
  // No await is needed first, since the operation is counted synchronously, before the helper is
  // asked.
  expect(routes.synthInputHot()).toBe(true)
  resolve({ ok: true })
  await run
  expect(routes.synthInputHot()).toBe(false)
  expect(routes.lastSynthInputAt()).toBeGreaterThan(0)
})
