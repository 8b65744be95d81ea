/*
 * Turns a combo written as text into a key press, a typed character, a window snap or a refusal.
 * Both entries first let the Windows key be answered by other means, then normalise the combo and
 * check it, one against the allowed set and the other against the blocked list. Chords written for
 * macOS are exchanged for their Windows equivalents before they are pressed. Key presses go out
 * through the routes, either by the input's own keys or by the Windows helper.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { powerShellPath } from '../../../platform/power-shell.ts'
import { comboIsBlocked } from '../../../shared/desktop/blocked-combos.ts'
import {
  comboParts,
  isKeyName,
  type NormalizedChord,
  normalizeCombo,
  WINDOWS_KEY_TOKENS,
  win32Modifiers,
} from '../../../shared/desktop/keys.ts'
import type { createChordGuard } from './chord-guard.ts'
import type { InputCancel } from './input-cancel.ts'
import type { InputRoutes } from './input-routes.ts'
import { ALLOWED_COMBOS, isWin32ElevationChord } from './key-chords.ts'
import { MAC_CHORDS_ON_WINDOWS } from './mac-chords-on-windows.ts'
import { type AxRunReply, refused } from './run-reply.ts'
import type { SnapDirection } from './window-snap.ts'

const START_MENU_TIMEOUT_MS = 6000
/**
 * The caret is Control in SendKeys, so this is the same ctrl+escape that the helper is asked for
 * first.
 */
const START_MENU_SCRIPT = "(New-Object -ComObject WScript.Shell).SendKeys('^{ESC}')"

export const ELEVATION_REFUSAL =
  'Jarn never runs anything as administrator, so this chord was not pressed. Open it without administrator rights, or leave this step to the user.'

/**
 * The default covers a combo that could not be normalised: an empty text is no direction. A
 * signature with modifiers isn't one either, so "win+shift+left" leaves "shift+left" and is
 * refused.
 */
const isSnapDirection = (key = ''): key is SnapDirection => ['left', 'right', 'up', 'down'].includes(key)

interface KeyPressesDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  cancel: Pick<InputCancel, 'inputSignal'>
  routes: InputRoutes
  /**
   * Returns a refusal, or nothing when the chord may go on to the helper.
   */
  guardChord: ReturnType<typeof createChordGuard>
  snapFrontWindow(direction: SnapDirection): Promise<AxRunReply>
}

export type KeyPresses = ReturnType<typeof createKeyPresses>

/** Presses chords on the user's desktop. */
export function createKeyPresses(deps: KeyPressesDeps) {
  const { os, cancel, routes, guardChord, snapFrontWindow } = deps
  const { byRoute, perform, runAx } = routes

  /** Through Windows' helper. */
  async function win32ChordRung(chord: Pick<NormalizedChord, 'modifiers' | 'key'>): Promise<AxRunReply> {
    if (os.name !== 'win32') return refused('input-unavailable')
    // The guard sees the chord before its modifiers are translated. What the helper gets is the
    // translated form: "cmd+shift+t" is sent as "ctrl+shift+t".
    return guardChord(chord) ?? runAx(['keys', [...win32Modifiers(chord.modifiers), chord.key].join('+')])
  }

  /** Presses a chord that has passed all checks. */
  const pressChord = (chord: NormalizedChord): Promise<AxRunReply> =>
    perform('key-failed', () =>
      byRoute(
        'key-failed',
        (input) => input.keyChord(chord.signature),
        () => win32ChordRung(chord),
      ),
    )

  const openStartMenu = (): Promise<AxRunReply> =>
    perform('start-menu-failed', async () => {
      // Taken before the first attempt, so that a stop during it is noticed before the second.
      // Without this check the menu would still open after the stop.
      const signal = cancel.inputSignal()
      const pressed = await runAx(['keys', 'ctrl+escape'])
      if (pressed.ok) return pressed
      if (signal.aborted) return refused('aborted')
      const { code, stderr } = await os.run(
        powerShellPath(),
        ['-NoProfile', '-NonInteractive', '-Command', START_MENU_SCRIPT],
        { timeoutMs: START_MENU_TIMEOUT_MS },
      )
      return code === 0 ? { ok: true } : refused(stderr.trim() || 'start-menu-failed')
    })

  /** The Windows key is never pressed: its functions are performed in other ways, or refused. */
  function windowsKeyRung(combo: string): Promise<AxRunReply> | undefined {
    // Undefined means that the combo is not for this function and the caller goes on. Any reply,
    // even a refusal, ends the press.
    if (os.name !== 'win32') return undefined
    const parts = comboParts(combo)
    const others = parts.filter((part) => !WINDOWS_KEY_TOKENS.has(part))
    if (others.length === parts.length) return undefined
    if (others.length === 0) return openStartMenu()
    const arrow = normalizeCombo(others.join('+'))?.signature
    return isSnapDirection(arrow) ? snapFrontWindow(arrow) : Promise.resolve(refused('combo-blocked'))
  }

  /** Presses a chord written for macOS, or its equivalent on this system. */
  async function pressMacChord(chord: NormalizedChord): Promise<AxRunReply> {
    // Undefined stands for a chord without an entry, which is pressed as it is; null for one
    // without an equivalent, which is refused. The two must not be merged: on Windows "cmd+t" is
    // the first kind and "cmd+grave" the second.
    const here = os.name === 'win32' ? MAC_CHORDS_ON_WINDOWS.get(chord.signature) : undefined
    if (here === undefined) return pressChord(chord)
    // An equivalent can be the Windows key itself: "cmd+space" becomes "win" and opens the Start
    // menu. The others must be readable by normalizeCombo, as its result is used unchecked.
    return here === null
      ? refused('combo-unsupported')
      : (windowsKeyRung(here) ?? pressChord(normalizeCombo(here)!))
  }

  return {
    win32ChordRung,
    pressChord,

    /** Presses a chord of the allowed set. */
    async pressKeyCombo(combo: string): Promise<AxRunReply> {
      // Asked before the allowed set, which has no chord of the Windows key, so "win" and the
      // snaps work through this entry too.
      const answered = windowsKeyRung(combo)
      if (answered !== undefined) return answered
      const chord = normalizeCombo(combo)
      return chord && ALLOWED_COMBOS.has(chord.signature)
        ? pressMacChord(chord)
        : refused('combo-not-allowed')
    },

    /** Presses any chord that isn't blocked. */
    async pressKeyComboOpen(combo: string): Promise<AxRunReply> {
      // The strict entry needs no such check, because its set holds no chord of Enter with Shift.
      if (os.name === 'win32' && isWin32ElevationChord(combo)) return refused(ELEVATION_REFUSAL)
      const answered = windowsKeyRung(combo)
      if (answered !== undefined) return answered
      const chord = normalizeCombo(combo)
      if (!chord) return refused('unsupported-key')
      // Has to come before both ways out below, since neither the press nor the typing asks the
      // blocked list again.
      if (comboIsBlocked(combo, os.name)) return refused('combo-blocked')
      const { key, modifiers } = chord
      // Only Command marks a chord as written for macOS here. On Windows "cmd+left" becomes Home,
      // but "alt+left" stays as it is, where the strict entry would make it "ctrl+left".
      if (isKeyName(key)) return modifiers.includes('cmd') ? pressMacChord(chord) : pressChord(chord)
      // A character without a key is typed instead.
      if (modifiers.length > 0 || [...key].length > 1) return refused('unsupported-key')
      return perform('key-failed', () =>
        byRoute(
          'key-failed',
          (input) => input.typeText(key),
          () => runAx(['typeraw', key]),
        ),
      )
    },
  }
}
