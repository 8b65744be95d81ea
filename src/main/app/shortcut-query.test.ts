/*
 * Runs the shortcut query through a linked page and main process, so the reply a page gets from
 * getShortcut comes from the real handler and the real character keys. The platform's shortcuts
 * and the push-to-talk triggers are fakes whose state sits in two mutable objects, which the test
 * changes halfway. The first half has every key refused and the monitor dead; the second has both
 * working.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import type { PttHealth } from '../../shared/voice/ptt-notice.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { reportError } from '../logging/error-reports.ts'
import { createCharacterKeys, HOTKEY } from './character-keys.ts'
import { registerShortcutQuery } from './shortcut-query.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  // Restoring puts the console methods back; clearing empties the calls recorded by reportError,
  // which comes from the module mock and is not a spy.
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

it('returns the active shortcuts, and reports a dead monitor once', async () => {
  const { messages, connectPage } = createMessageLink()
  const jarn = createJarn(createIpcClient(connectPage().endpoint), 'darwin')
  const keys = new Map<string, () => void>()
  // While this is true, the fake refuses every shortcut, as if other programs held them all.
  const taken = { all: true }
  const platform = {
    application: { packaged: true },
    messages,
    shortcuts: {
      isRegistered: () => false,
      // Refuses a name it already holds. Map.set returns the map, so the double negation turns a
      // successful registration into true.
      register: (name: string, pressed: () => void) =>
        !taken.all && !keys.has(name) && !!keys.set(name, pressed),
      unregister: (name: string) => keys.delete(name),
    },
  } as never
  const toggleCharacter = vi.fn()
  const hotkey = createCharacterKeys({
    platform,
    getCharacterWindow: () => ({}) as never,
    toggleCharacter,
    toggleDeveloperTools: () => {},
    track: () => {},
  })
  const ptt = {
    armed: undefined as string | undefined,
    health: { alive: false, reason: 'dead' } as PttHealth,
  }
  registerShortcutQuery({
    platform,
    triggers: {
      getPttTrigger: () => 'fn',
      getArmedTrigger: () => ptt.armed,
      labelOf: (trigger) => trigger.toUpperCase(),
      tokenOf: (trigger) => `<${trigger}>`,
      defaultTrigger: 'fn',
    },
    characterHotkeyRegistered: hotkey.characterHotkeyRegistered,
    pttMonitorAlive: () => ptt.health.alive,
    getPttHealth: () => ptt.health,
    fnEverObserved: () => false,
    // Ignores the elapsed time, so the test needs no clock; the third argument alone stops a
    // second report.
    shouldReportDeadShortcut: ({ reason }, _since, reported) => reason === 'dead' && !reported,
  })
  expect(hotkey.registerCharacterHotkey('launch')).toBe(false)
  const dead = await jarn.getShortcut()
  expect(dead).toEqual({
    trigger: 'fn',
    armedTrigger: null,
    accelerator: 'FN',
    isDefault: true,
    active: false,
    fnObserved: false,
    characterHotkey: { accelerator: HOTKEY, registered: false },
  })
  // The second query finds the monitor still dead, yet the list below holds a single monitor
  // report, next to the one from the refused hotkey.
  await jarn.getShortcut()
  expect(
    vi.mocked(reportError).mock.calls.map(([, context]) => (context as { where: string }).where),
  ).toEqual(['hotkey.character.register', 'ptt.monitor.not_listening'])

  taken.all = false
  Object.assign(ptt, { armed: 'ctrl', health: { alive: true, reason: 'ok' } })
  // The second true can't come from simply registering again, since the fake refuses a name it
  // already holds.
  expect([1, 2].map(() => hotkey.registerCharacterHotkey('again'))).toEqual([true, true])
  keys.get(HOTKEY)?.()
  expect(toggleCharacter).toHaveBeenCalledOnce()
  // The armed trigger now wins over the chosen one: the label is CTRL although getPttTrigger still
  // returns fn.
  expect(await jarn.getShortcut()).toMatchObject({
    accelerator: 'CTRL',
    active: true,
    characterHotkey: { registered: true },
  })
})
