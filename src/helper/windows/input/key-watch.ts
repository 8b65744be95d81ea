import type { KeyWatch, WatchedKey } from '../../program/back.ts'
import { pollKeys } from '../../program/poll-keys.ts'
import type { WindowsApi } from '../system/api.ts'
import { keyEvent, sendInput } from './send-input.ts'

const CAPS_LOCK = 0x14
const KEYS: readonly (readonly [WatchedKey, number])[] = [
  ['shift', 0xa0],
  ['right-shift', 0xa1],
  ['ctrl', 0xa2],
  ['right-ctrl', 0xa3],
  ['alt', 0xa4],
  ['right-alt', 0xa5],
  ['caps-lock', CAPS_LOCK],
  ['space', 0x20],
]

/** Codes below are mouse buttons. */
const FIRST_KEY = 0x08
const LAST_KEY = 0xfe
/** These stand for both the left and the right key. */
const EITHER_SIDE = [0x10, 0x11, 0x12]
const named = new Set(KEYS.map(([, code]) => code))
const OTHER_CODES = Array.from({ length: LAST_KEY - FIRST_KEY + 1 }, (_, at) => FIRST_KEY + at).filter(
  (code) => !named.has(code) && !EITHER_SIDE.includes(code),
)

/**
 * Polling sees a press a moment later than a keyboard hook would, but a hook holds up every key that is pressed on
 * the computer until this program has answered, and Windows removes a slow one without notice.
 */
export function createKeyWatch(api: WindowsApi): KeyWatch {
  const isDown = (code: number) => api.GetAsyncKeyState(code) < 0

  function readHeld(): Set<WatchedKey> {
    const held = new Set<WatchedKey>(KEYS.filter(([, code]) => isDown(code)).map(([key]) => key))
    // Keyboards with an AltGr key report it as both Control and the right Alt.
    if (held.has('right-alt')) held.delete('ctrl')
    if (OTHER_CODES.some(isDown)) held.add('other')
    return held
  }

  return {
    start: async (changed) => pollKeys(readHeld, changed),
    // Windows doesn't hide the keys from programs while a password is typed.
    isHidden: () => false,
    // Too short for the next look at the keys to notice.
    pressCapsLock: () =>
      sendInput(
        api,
        [true, false].map((down) => keyEvent(api, CAPS_LOCK, down)),
      ),
  }
}
