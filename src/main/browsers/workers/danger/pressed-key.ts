import { normalizeCombo } from '../../../../shared/desktop/keys.ts'

/** A typed line break and a typed space press the same keys. */
const TYPED_KEYS = new Map([
  ['\r', 'enter'],
  ['\n', 'enter'],
  [' ', 'space'],
])

/** The key that a worker presses, in one spelling and without its modifiers. */
export const pressedKey = (key = ''): string =>
  TYPED_KEYS.get(key) ?? normalizeCombo(key)?.key ?? key.toLowerCase()
