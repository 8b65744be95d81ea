import { expect, it } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { createLocalAccessHooks } from './registry-local-access.ts'

const PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Calendars'

it.each<[SystemName, string, boolean]>([
  ['darwin', 'opens', true],
  ['darwin', 'refuses', false],
  ['darwin', 'hangs', false],
  ['win32', 'opens', false],
])('on %s, says whether the settings opened when the system %s', async (name, answer, opened) => {
  const hooks = createLocalAccessHooks({
    os: {
      name,
      async run(_tool, [address]) {
        if (answer === 'hangs') throw new Error('timed out')
        return { code: answer === 'opens' && address === PANE ? 0 : 1, stdout: '', stderr: '' }
      },
    },
    readMessagesChoice: () => null,
    getCharacterWindow: () => null,
    grantedEvent: 'granted',
  })
  expect(await hooks.openSettings(PANE)).toBe(opened)
  expect(hooks.messagesRead()).toEqual({ enabled: false })
})
