/*
 * Drives the character shortcut through success, refusal and a clash inside the app, against an
 * in-memory shortcut table. The `pressed` map stands for the chords held by this app, and `taken`
 * makes the fake refuse as if another application had the chord. The steps share this state, so
 * their order matters.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { reportError } from '../logging/error-reports.ts'
import { createCharacterKeys, HOTKEY } from './character-keys.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))
afterEach(() => vi.restoreAllMocks())

it('takes only the character’s shortcut outside of a debug run, and logs when another application holds it', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const { window } = fakeWindow()
  const pressed = new Map<string, () => void>()
  let taken = false
  const toggleCharacter = vi.fn()
  const track = vi.fn()
  const keys = createCharacterKeys({
    platform: {
      application: { packaged: false } as never,
      shortcuts: {
        register(chord, run) {
          // Refusing a chord already in the map means the second registration, `again`, succeeds
          // only if the first one was released beforehand.
          if (taken || pressed.has(chord)) return false
          pressed.set(chord, run)
          return true
        },
        isRegistered: (chord) => pressed.has(chord),
        unregister: (chord) => void pressed.delete(chord),
        unregisterAll() {},
      },
    },
    getCharacterWindow: () => window,
    toggleCharacter,
    toggleDeveloperTools() {},
    track,
  })
  // `packaged` is false here, so the debug-run check alone must keep the developer tools chord out
  // of `pressed`.
  keys.registerDeveloperToolsKeys()
  expect([keys.registerCharacterHotkey('launch'), keys.registerCharacterHotkey('again')]).toEqual([
    true,
    true,
  ])
  expect([...pressed.keys()]).toEqual([HOTKEY])
  pressed.get(HOTKEY)?.()
  expect(toggleCharacter).toHaveBeenCalledWith(window)
  expect(track).toHaveBeenCalledWith('app_summoned', { source: 'hotkey_character' })

  taken = true
  // The old registration is dropped before the refused attempt, so the flag ends false and
  // `pressed` is empty.
  expect([keys.registerCharacterHotkey('wake'), keys.characterHotkeyRegistered()]).toEqual([false, false])
  expect(warn).toHaveBeenCalledOnce()
  expect(reportError).toHaveBeenCalledWith(
    expect.any(String),
    expect.objectContaining({ where: 'hotkey.character.register' }),
  )

  // Another part of Jarn holds the keys.
  pressed.set(HOTKEY, () => {})
  // `registered` is already false, so nothing is unregistered and the entry just added survives to
  // be reported as `isRegistered: true`.
  keys.registerCharacterHotkey('wake')
  expect(vi.mocked(reportError).mock.calls.map(([, report]) => report)).toMatchObject([
    { data: { isRegistered: false } },
    { data: { isRegistered: true } },
  ])
})
