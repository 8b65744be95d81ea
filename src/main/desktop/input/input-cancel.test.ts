/*
 * Exercises the shared stop for input against fake helpers that report success by default. The
 * tests follow the stop signal as runs bind and unbind it, the waits that listen to it, and the
 * release of a held mouse button. Neither fake helper looks at the stop state, so the assertions
 * depend on the cancel object alone.
 */
import { expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createInputCancel } from './input-cancel.ts'

function setUp() {
  const runHelper = vi.fn(async () => ({ stdout: '{"ok":true}', stderr: '' }))
  const cancelQueuedInput = vi.fn()
  const deps = {
    runHelper,
    runHelperOnce: vi.fn(async () => ({ stdout: '{"ok":true}', stderr: '' })),
    cancelQueuedInput,
  }
  return { ...deps, cancel: createInputCancel(deps) }
}

test('lets a run’s signal stop input until that run ends or the next one begins', () => {
  const { cancel, cancelQueuedInput } = setUp()
  const run = new AbortController()
  const end = cancel.setActiveInputSignal(run.signal)
  const signal = cancel.inputSignal()
  run.abort()
  expect(cancelQueuedInput).toHaveBeenCalledWith('signal-abort')
  expect(cancel.isInputAborted()).toBe(true)

  // Binding a new run replaces the aborted controller, so the signal read earlier stays aborted
  // while new input is allowed.
  const endNext = cancel.setActiveInputSignal(new AbortController().signal)
  expect(cancel.isInputAborted()).toBe(false)
  // Input that the first run had started must stay aborted.
  expect(signal.aborted).toBe(true)

  cancel.cancelSynthInput()
  // The first run is no longer the bound one, so ending it must not lift the stop that now belongs
  // to the second.
  end()
  expect(cancel.isInputAborted()).toBe(true)
  endNext()
  expect(cancel.isInputAborted()).toBe(false)
})

test('sends nothing for a run that was already stopped, and ignores the signal of an ended run', () => {
  const { cancel, cancelQueuedInput } = setUp()
  const run = new AbortController()
  // Binds and unbinds at once, which removes the abort listener before the signal fires.
  cancel.setActiveInputSignal(run.signal)()
  run.abort()
  expect(cancel.isInputAborted()).toBe(false)
  cancel.setActiveInputSignal(run.signal)
  expect(cancel.isInputAborted()).toBe(true)
  expect(cancelQueuedInput.mock.calls).toEqual([['pre-aborted']])
})

test('ends every wait at once on a stop', async () => {
  const { cancel } = setUp()
  const waits = Promise.all([cancel.sleep(60_000), cancel.sleep(60_000)])
  cancel.cancelSynthInput()
  await waits
  // A wait begun after the stop also ends at once, because the signal stays aborted until input is
  // rearmed.
  await cancel.sleep(60_000)
})

test('releases the mouse button on a stop, even when the first releases are lost or refused', async () => {
  const { cancel, runHelper, runHelperOnce } = setUp()
  cancel.cancelSynthInput()
  // No button was tracked as down, so there is nothing to release.
  expect(runHelper).not.toHaveBeenCalled()

  runHelper.mockRejectedValueOnce(new HelperRunError('dropped', { code: 'ABORT_ERR' }))
  runHelper.mockResolvedValueOnce({ stdout: '{"ok":false,"error":"input-blocked"}', stderr: '' })
  cancel.trackMouseButton(true)
  cancel.cancelSynthInput()
  // The first stop has already cleared the tracked button, so this one starts no second round of
  // releases.
  cancel.cancelSynthInput()
  // Failed attempts are followed by a pause, so the third, through the one-off helper, comes well
  // after the stop returns.
  await soon.passes(() => expect(runHelperOnce).toHaveBeenCalledOnce())
  expect([...runHelper.mock.calls, ...runHelperOnce.mock.calls]).toEqual(
    Array(3).fill([['mouse_up', 'left'], { timeout: expect.any(Number) }]),
  )
})
