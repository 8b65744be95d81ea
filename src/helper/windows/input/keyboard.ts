/*
 * Sends chords and characters to the window in front as batches of keyboard events. Pressing,
 * holding and typing first pass that window to `rights`, which throws before anything is sent.
 * Nothing is remembered between calls: a release works its keys out again from the chord it is
 * given.
 */
import type { Keyboard } from '../../program/back.ts'
import { Refusal } from '../../program/commands/command.ts'
import type { Chord } from '../../program/keys.ts'
import type { OpenWindows } from '../desktop/open-windows.ts'
import type { WindowsApi } from '../system/api.ts'
import { KEY_OF_CONTROL_CHARACTER, keysOf } from './keys.ts'
import type { Rights } from './rights.ts'
import { keyEvent, sendInput, unitEvent } from './send-input.ts'

export function createKeyboard(
  api: WindowsApi,
  windows: Pick<OpenWindows, 'front'>,
  rights: Pick<Rights, 'checkWindow'>,
): Keyboard {
  // Releases mirror the presses: Ctrl, Shift, A go down in that order and come up as A, Shift,
  // Ctrl.
  function eventsOf(chord: Chord) {
    const keys = keysOf(api, chord)
    if (!keys) throw new Refusal('unsupported-key')
    return {
      presses: keys.map((key) => keyEvent(api, key, true)),
      releases: keys.toReversed().map((key) => keyEvent(api, key, false)),
    }
  }

  return {
    async press(chord) {
      rights.checkWindow(windows.front())
      const { presses, releases } = eventsOf(chord)
      sendInput(api, [...presses, ...releases])
    },
    async hold(chord) {
      rights.checkWindow(windows.front())
      sendInput(api, eventsOf(chord).presses)
    },
    async release(chord) {
      // No window check, so a held chord can still be let go after a blocked window has come to
      // the front.
      sendInput(api, eventsOf(chord).releases)
    },
    async type(character) {
      rights.checkWindow(windows.front())
      const key = KEY_OF_CONTROL_CHARACTER.get(character)
      // A character of two code units, such as an emoji, becomes four events: press and release of
      // one unit, then of the other.
      const events = key
        ? [keyEvent(api, key, true), keyEvent(api, key, false)]
        : [...Array(character.length).keys()].flatMap((at) => {
            const unit = character.charCodeAt(at)
            return [unitEvent(unit, true), unitEvent(unit, false)]
          })
      sendInput(api, events)
    },
  }
}
