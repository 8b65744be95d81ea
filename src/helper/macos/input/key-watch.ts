import type { KeyWatch, WatchedKey } from '../../program/back.ts'
import { pollKeys } from '../../program/poll-keys.ts'
import type { MacSystem } from '../system/functions.ts'
import { FLAGS } from './events.ts'
import { FUNCTION_KEYS, KEY_CODES } from './keys.ts'

const HARDWARE = 1
const KEY_DOWN = 10
/** How long another key counts as pressed, as only the number of presses is known. */
const OTHER_KEY_MS = 60

const KEYS = [
  ['ctrl', FLAGS.ctrl],
  ['alt', FLAGS.alt],
  ['shift', FLAGS.shift],
  ['other', FLAGS.cmd],
] as const satisfies [WatchedKey, number][]

/**
 * Polling needs no permission, as far as Apple's pages tell. An event tap needs one, and the system turns it off when
 * this program is slow.
 */
export const createKeyWatch = ({ functions: mac }: MacSystem): KeyWatch => ({
  async start(changed) {
    const isSet = (flags: number, flag: number) => Math.floor(flags / flag) % 2 === 1
    let presses = mac.CGEventSourceCounterForEventType(HARDWARE, KEY_DOWN)
    let otherUntil = 0

    /** Ctrl and an arrow key look like ctrl and fn, which would be push-to-talk. */
    const isFunctionKeyDown = () =>
      [...FUNCTION_KEYS].some((key) => mac.CGEventSourceKeyState(HARDWARE, KEY_CODES[key]))

    function readHeld(held: ReadonlySet<WatchedKey>): Set<WatchedKey> {
      const flags = mac.CGEventSourceFlagsState(HARDWARE)
      const now = new Set<WatchedKey>(KEYS.filter(([, flag]) => isSet(flags, flag)).map(([key]) => key))
      if (isSet(flags, FLAGS.fn) && (held.has('fn') || !isFunctionKeyDown())) now.add('fn')
      const pressed = mac.CGEventSourceCounterForEventType(HARDWARE, KEY_DOWN)
      if (pressed !== presses) otherUntil = performance.now() + OTHER_KEY_MS
      presses = pressed
      if (performance.now() < otherUntil) now.add('other')
      return now
    }

    pollKeys(readHeld, changed)
  },
  isHidden: () => mac.IsSecureEventInputEnabled(),
})
