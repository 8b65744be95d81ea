/*
 * Checks what a combo finally leads to, with the real chord guard and the real table of Windows
 * equivalents around faked input. The same combo runs on macOS and on Windows, through the strict
 * entry, which takes allowed chords, or the open one, which takes what isn't blocked. Further
 * cases hold the table to chords that can be pressed and follow the Start menu from the helper to
 * the shell.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { comboIsBlocked } from '../../../shared/desktop/blocked-combos.ts'
import { isKeyName, normalizeCombo } from '../../../shared/desktop/keys.ts'
import { createChordGuard } from './chord-guard.ts'
import { inputForTests } from './input.testing.ts'
import { createKeyPresses, ELEVATION_REFUSAL } from './key-presses.ts'
import { MAC_CHORDS_ON_WINDOWS } from './mac-chords-on-windows.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())

function keysOn(name: SystemName, answer?: Parameters<typeof inputForTests>[1]) {
  const input = inputForTests(name, answer)
  const run = vi.fn(async () => ({ code: 0, stdout: '', stderr: '' }))
  // The direction goes into the method, so a row of the table can tell a snap from a key press by
  // the reply alone.
  const snapFrontWindow = vi.fn(async (to: string) => ({ ok: true, method: `snap ${to}` }))
  const os = { name, run }
  const keys = createKeyPresses({ ...input, os, guardChord: createChordGuard(name), snapFrontWindow })
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...input, ...keys, run }
}

test.each<[combo: string, press: 'strict' | 'open', onMac: string, onWindows: string]>([
  ['Shift+Cmd+T', 'strict', 'keys cmd+shift+t', 'keys ctrl+shift+t'],
  ['cmd+y', 'strict', 'keys cmd+y', 'keys ctrl+h'],
  ['alt+left', 'strict', 'keys alt+left', 'keys ctrl+left'],
  ['cmd+grave', 'strict', 'keys cmd+grave', 'combo-unsupported'],
  ['cmd+space', 'strict', 'keys cmd+space', 'keys ctrl+escape'],
  ['cmd+q', 'strict', 'combo-not-allowed', 'combo-not-allowed'],
  ['ctrl+shift+enter', 'strict', 'combo-not-allowed', 'combo-not-allowed'],
  ['f5', 'strict', 'combo-not-allowed', 'combo-not-allowed'],

  ['Return', 'open', 'keys enter', 'keys enter'],
  ['pagedown', 'open', 'keys pagedown', 'keys pagedown'],
  ['cmd+left', 'open', 'keys cmd+left', 'keys home'],
  // Written for Windows, where it goes back.
  ['alt+left', 'open', 'keys alt+left', 'keys alt+left'],
  ['plus', 'open', 'keys shift+equal', 'keys shift+equal'],
  ['é', 'open', 'typeraw é', 'typeraw é'],
  ['cmd+é', 'open', 'unsupported-key', 'unsupported-key'],
  ['hyper', 'open', 'unsupported-key', 'unsupported-key'],
  ['cmd+t+w', 'open', 'unsupported-key', 'unsupported-key'],
  ['cmd+q', 'open', 'combo-blocked', 'combo-blocked'],
  ['alt+F4', 'open', 'keys alt+f4', 'combo-blocked'],
  ['cmd+shift+return', 'open', 'keys cmd+shift+enter', ELEVATION_REFUSAL],
  ['Win', 'open', 'unsupported-key', 'keys ctrl+escape'],
  ['win+ArrowLeft', 'open', 'unsupported-key', 'snap left'],
  ['win+l', 'open', 'unsupported-key', 'combo-blocked'],
])('%s (%s): "%s" on a Mac, "%s" on Windows', async (combo, press, onMac, onWindows) => {
  for (const [system, expected] of [
    ['darwin', onMac],
    ['win32', onWindows],
  ] as const) {
    // New fakes for each system, so that the first request recorded belongs to this press and not
    // to the one before.
    const keys = keysOn(system)
    const reply = await (press === 'strict' ? keys.pressKeyCombo : keys.pressKeyComboOpen)(combo)
    // A request that was sent counts first, then the method of the reply, then its error. On
    // Windows "cmd+left" gives "keys home", "win+ArrowLeft" sends nothing and gives "snap left",
    // and "win+l" gives "combo-blocked". A refusal that had sent keys all the same would show them
    // here and fail.
    expect(keys.asked[0] ?? reply.method ?? reply.error).toBe(expected)
    expect(reply.ok).toBe(/^(?:keys|typeraw|snap) /.test(expected))
  }
})

test('has only chords for Windows that can be pressed there', () => {
  for (const [onMac, here] of MAC_CHORDS_ON_WINDOWS) {
    // The table is looked up by signature. A chord spelled in another way would never be found,
    // and would be pressed unchanged.
    expect(normalizeCombo(onMac)?.signature).toBe(onMac)
    // Neither is pressed as a chord: null is refused, and "win" opens the Start menu.
    if (here === null || here === 'win') continue
    // The open entry asks about the combo it was given, not about the equivalent, so the
    // equivalents are held to the blocked list here. The chord itself is compared too, so that a
    // failure names it.
    expect([here, isKeyName(normalizeCombo(here)!.key), comboIsBlocked(here, 'win32')]).toEqual([
      here,
      true,
      false,
    ])
  }
})

test('opens the Start menu through the system when the helper can’t, but not after a stop', async () => {
  const refusal = { ok: false, error: 'usage' }
  const { pressKeyComboOpen, run } = keysOn('win32', () => refusal)
  expect(await pressKeyComboOpen('win')).toEqual({ ok: true })
  expect(run).toHaveBeenCalledOnce()

  const stopped = keysOn('win32', () => {
    // The stop comes while the helper is being asked, which is after the signal was taken and
    // before the shell would run.
    stopped.cancel.cancelSynthInput()
    return refusal
  })
  expect(await stopped.pressKeyComboOpen('win')).toEqual({ ok: false, error: 'aborted' })
  expect(stopped.run).not.toHaveBeenCalled()
})
