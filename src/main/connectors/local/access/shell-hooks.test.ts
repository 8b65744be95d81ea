/*
 * Checks the hooks against a fake system, application and window. `setUp` wires them together and
 * lets a test choose the platform and how the open command behaves.
 */
import { expect, it, vi } from 'vitest'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { fakeApplication, fakeWindow } from '../../../lifecycle/application.testing.ts'
import { createShellHooks } from './shell-hooks.ts'

const PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Calendars'

function setUp(name: SystemName = 'darwin', answer = 'opens') {
  const { application, emit } = fakeApplication()
  const island = fakeWindow()
  const hooks = createShellHooks({
    os: {
      name,
      async run(_tool, [address]) {
        // A throw stands for a command that ran out of time, and the hook must turn it into false
        // instead of rejecting.
        if (answer === 'hangs') throw new Error('timed out')
        // The exit code is 0 only for the exact pane address, so passing on a changed address
        // fails the first case too.
        return { code: answer === 'opens' && address === PANE ? 0 : 1, stdout: '', stderr: '' }
      },
    },
    application,
    windows: { all: () => [island.window] },
    getCharacterWindow: () => null,
  })
  return { hooks, emit, island }
}

// The win32 row would succeed if the command ran, so its false comes from the platform check.
it.each<[SystemName, string, boolean]>([
  ['darwin', 'opens', true],
  ['darwin', 'refuses', false],
  ['darwin', 'hangs', false],
  ['win32', 'opens', false],
])('on %s, reports whether the settings opened when the system %s', async (name, answer, opened) => {
  const { hooks } = setUp(name, answer)
  expect(await hooks.openSettings(PANE)).toBe(opened)
})

it('emits when the user returns to the application or any window, until unsubscribed', () => {
  const { hooks, emit, island } = setUp()
  const cameBack = vi.fn()
  const stop = hooks.onAppActive(cameBack)
  function comeBackEveryWay() {
    const later = fakeWindow()
    emit('window-created', later.window)
    emit('activated')
    island.emit('focus')
    later.emit('focus')
  }
  comeBackEveryWay()
  stop()
  comeBackEveryWay()
  // Three calls come from the first round: the activation, the focus of the island and the focus
  // of the window created later. Creating a window adds none, and the round after `stop` adds
  // nothing.
  expect(cameBack).toHaveBeenCalledTimes(3)
})
