import { isKeyName, normalizeCombo, plainCombo } from '../../../../../shared/desktop/keys.ts'

const KEY_NAMES: ReadonlySet<string> = new Set(
  'enter tab escape space backspace up down left right pageup pagedown'.split(' '),
)
const STARTS_WITH_MODIFIER = /^(?:cmd|command|ctrl|control|alt|opt|option|shift|fn|meta|super)\b/

/** "Delete", "Home" and "End" are left out, because a press more often means a button of that name. */
export function looksLikeKeyChord(given: string): boolean {
  const text = given.trim().toLowerCase()
  if ((text.includes('+') && STARTS_WITH_MODIFIER.test(text)) || /^[⌘⌃⌥⇧]/.test(text)) return true
  // "×" and "…" are buttons.
  if (text.length === 1) return isKeyName(normalizeCombo(plainCombo(text))?.key ?? '')
  const parts = text.split(/[+-]/)
  const last = parts.pop() ?? ''
  // "Sign-up" is a button.
  if (/\s/.test(text) || !parts.every((part) => STARTS_WITH_MODIFIER.test(part))) return false
  return (
    KEY_NAMES.has(normalizeCombo(last)?.key ?? '') ||
    (parts.length > 0 && last.length === 1) ||
    /^f(?:[1-9]|1\d|20)$/.test(last)
  )
}
