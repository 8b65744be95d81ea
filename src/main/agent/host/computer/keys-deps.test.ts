/*
 * Checks two choices of the keys input with small fakes: whether focusing a field needs a second
 * click after the press, and which route a blocked chord takes. The fakes hold little more than
 * the tested path calls, so a wrong turn tends to fail on a missing function.
 */
import { expect, it, vi } from 'vitest'
import { createKeysDeps } from './keys-deps.ts'

/**
 * Serves as the focus before the press and, in the first case, also after it, which means the
 * press moved nothing.
 */
const PASSENGER = { none: false, role: 'AXTextField', label: 'Passenger', editable: true }

// The last column is the expected number of clicks. In the first row focus stays on Passenger
// although Crossing was pressed, so one click follows. In the second an editable field with a new
// label has focus, so the opened list is left alone.
it.each([
  ['clicks a list that the press did not open', PASSENGER, 1],
  ['does not click a list again whose search field has opened', { ...PASSENGER, label: 'Find a pier' }, 0],
])('%s', async (_name, focused, clicks) => {
  const clickAt = vi.fn(async () => ({ ok: true }))
  const deps = {
    platform: { os: { name: 'darwin' } },
    input: { runAx: async () => ({ ok: true }), clickAt },
    accessibility: {
      // A pid of 0 is not this process, so the point does not count as one of the app's own
      // windows. The label matches the selector, which lets the fallback click through.
      runHitTestDaemon: async () => ({ ok: true, pid: 0, role: 'AXComboBox', label: 'Crossing' }),
      readFocusedElement: async () => focused,
    },
    computerAct: { noteInput: async () => {} },
    dialogs: {},
    loopGate: { inputEnded() {} },
  }
  const { input } = createKeysDeps(deps as never, {
    opener: {} as never,
    startedAt: 0,
    lossOf: () => undefined,
  })
  const crossing = { tag: 'combobox', label: 'Crossing', bbox: { x: 0, y: 0, w: 9, h: 9 } }
  expect(await input.focusElement(crossing as never, { label_has: 'Crossing' }, PASSENGER)).toEqual({
    ok: true,
  })
  expect(clickAt).toHaveBeenCalledTimes(clicks)
})

it('leaves cmd+q to the executor, which quits the app only when the ask says so', async () => {
  const execAction = vi.fn(async () => ({ ok: true, quitApp: 'Chat' }))
  // There is no input area here, so sending the chord as an ordinary key press would throw.
  const deps = {
    platform: { os: { name: 'darwin' } },
    computerAct: { execAction },
    dialogs: {},
    loopGate: {},
  }
  const { input } = createKeysDeps(deps as never, {
    opener: {} as never,
    startedAt: 0,
    lossOf: () => undefined,
  })
  expect(await input.key('cmd+q')).toMatchObject({ ok: true })
  // The chord must reach the executor once and unchanged, since the executor decides whether it
  // may quit the app.
  expect(execAction).toHaveBeenCalledExactlyOnceWith({ action: 'key', text: 'cmd+q' })
})
