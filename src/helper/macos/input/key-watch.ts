import type { KeyWatch, WatchedKey } from '../../program/back.ts'
import { pollKeys } from '../../program/poll-keys.ts'
import type { MacSystem } from '../system/functions.ts'
import { FLAGS } from './events.ts'
import { FUNCTION_KEYS, KEY_CODES } from './keys.ts'

const HARDWARE = 1
const KEY_DOWN = 10
const MODIFIERS_CHANGED = 12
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
    const countOf = (type: number) => mac.CGEventSourceCounterForEventType(HARDWARE, type)
    let presses = countOf(KEY_DOWN)
    let changes = countOf(MODIFIERS_CHANGED)
    let isFnHeld = false
    let otherUntil = 0

    const isFunctionKeyDown = () =>
      [...FUNCTION_KEYS].some((key) => mac.CGEventSourceKeyState(HARDWARE, KEY_CODES[key]))

    function readHeld(): Set<WatchedKey> {
      const flags = mac.CGEventSourceFlagsState(HARDWARE)
      const [pressed, changed] = [countOf(KEY_DOWN), countOf(MODIFIERS_CHANGED)]
      // An arrow key sets the flag of fn too, until the next key after its release. Ctrl with it would be push-to-talk.
      if (!isSet(flags, FLAGS.fn)) isFnHeld = false
      else if (changed !== changes) isFnHeld ||= pressed === presses && !isFunctionKeyDown()
      changes = changed
      const now = new Set<WatchedKey>(KEYS.filter(([, flag]) => isSet(flags, flag)).map(([key]) => key))
      if (isFnHeld) now.add('fn')
      if (pressed !== presses) otherUntil = performance.now() + OTHER_KEY_MS
      presses = pressed
      if (performance.now() < otherUntil) now.add('other')
      return now
    }

    pollKeys(readHeld, changed)
  },
  isHidden: () => mac.IsSecureEventInputEnabled(),
})
