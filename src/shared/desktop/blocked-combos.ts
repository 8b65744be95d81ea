import { comboParts, normalizeCombo, WINDOWS_KEY_TOKENS, win32Modifiers } from './keys.ts'

/** They quit applications, end the session or lock it, or empty the trash. */
const BLOCKED: Record<'darwin' | 'win32', ReadonlySet<string>> = {
  darwin: new Set([
    'cmd+q',
    'cmd+alt+q',
    'cmd+shift+q',
    'cmd+alt+shift+q',
    'cmd+ctrl+q',
    'cmd+alt+escape',
    'cmd+alt+shift+escape',
    'cmd+shift+backspace',
    'cmd+alt+shift+backspace',
  ]),
  win32: new Set(['ctrl+q', 'ctrl+shift+q', 'alt+f4', 'ctrl+alt+delete']),
}

/** Whether a chord is blocked on this system, whoever requests it. */
export function comboIsBlocked(combo: string, system: 'darwin' | 'linux' | 'win32'): boolean {
  const chord = normalizeCombo(combo)
  if (system !== 'win32') return chord !== undefined && BLOCKED.darwin.has(chord.signature)
  if (comboParts(combo).some((part) => WINDOWS_KEY_TOKENS.has(part))) return true
  return chord !== undefined && BLOCKED.win32.has([...win32Modifiers(chord.modifiers), chord.key].join('+'))
}
