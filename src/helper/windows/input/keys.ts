import type { KeyName } from '../../../shared/desktop/keys.ts'
import { type Chord, type Modifiers, PUNCTUATION } from '../../program/keys.ts'
import type { WindowsApi } from '../system/api.ts'

const LEFT_SHIFT = 0xa0
const LEFT_CTRL = 0xa2
const LEFT_ALT = 0xa4
const ENTER = 0x0d
const TAB = 0x09

const KEYS_BY_NAME: Partial<Record<KeyName, number>> = {
  enter: ENTER,
  escape: 0x1b,
  tab: TAB,
  space: 0x20,
  backspace: 0x08,
  delete: 0x2e,
  insert: 0x2d,
  up: 0x26,
  down: 0x28,
  left: 0x25,
  right: 0x27,
  home: 0x24,
  end: 0x23,
  pageup: 0x21,
  pagedown: 0x22,
}

const FIRST_FUNCTION_KEY = 0x70
const WITH_SHIFT = 1
const WITH_CTRL = 2
const WITH_ALT = 4

export const KEY_OF_CONTROL_CHARACTER = new Map([
  ['\n', ENTER],
  ['\r', ENTER],
  ['\r\n', ENTER],
  ['\t', TAB],
])

/** The Windows key is never pressed: "cmd" is Control here. */
export const modifierKeys = ({ cmd, ctrl, alt, shift }: Modifiers): number[] => [
  ...(cmd || ctrl ? [LEFT_CTRL] : []),
  ...(alt ? [LEFT_ALT] : []),
  ...(shift ? [LEFT_SHIFT] : []),
]

/** The virtual key codes of a chord in the order of their presses; undefined when the keyboard lacks the key. */
export function keysOf(api: Pick<WindowsApi, 'VkKeyScanW'>, chord: Chord): number[] | undefined {
  const { key } = chord
  // Where these keys are depends on the keyboard's layout.
  const sign = PUNCTUATION[key]
  if (sign) {
    const found = api.VkKeyScanW(sign.charCodeAt(0))
    if (found < 0) return undefined
    const needs = (flag: number) => ((found >> 8) & flag) !== 0
    const held = {
      ...chord,
      ctrl: chord.ctrl || needs(WITH_CTRL),
      alt: chord.alt || needs(WITH_ALT),
      shift: chord.shift || needs(WITH_SHIFT),
    }
    return [...modifierKeys(held), found & 0xff]
  }
  const functionKey = /^f(\d+)$/.exec(key)?.[1]
  const code = functionKey
    ? FIRST_FUNCTION_KEY + Number(functionKey) - 1
    : (KEYS_BY_NAME[key] ?? key.toUpperCase().charCodeAt(0))
  return [...modifierKeys(chord), code]
}
