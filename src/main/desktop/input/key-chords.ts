import { type Modifier, type NormalizedChord, normalizeCombo } from '../../../shared/desktop/keys.ts'

/**
 * The chords that may be pressed without a judgement of what they do: none of them quits an application, hides
 * the user's windows, locks the screen or deletes more than text that is being edited. A closed tab comes back
 * with "cmd+shift+t".
 */
export const ALLOWED_COMBOS: ReadonlySet<string> = new Set([
  ...['cmd+n', 'cmd+shift+n', 'cmd+t', 'cmd+w', 'cmd+shift+t'],
  ...['cmd+s', 'cmd+f', 'cmd+l'],
  ...['cmd+a', 'cmd+c', 'cmd+v', 'cmd+alt+v', 'cmd+z', 'cmd+shift+z'],
  // Settings, sending a form, the system's search, other applications and windows.
  ...['cmd+comma', 'cmd+enter', 'cmd+space', 'cmd+tab', 'cmd+grave'],
  // Pictures of the screen, and hidden files.
  ...['cmd+shift+4', 'cmd+shift+5', 'cmd+shift+period'],
  // A browser's history, bookmarks, downloads and split view.
  ...['cmd+y', 'cmd+alt+b', 'cmd+shift+j', 'cmd+alt+n'],
  // The views of the notes, the search in all of them, and an attachment.
  ...['cmd+1', 'cmd+2', 'cmd+3', 'cmd+alt+f', 'cmd+shift+a'],
  // A new tab of the Windows terminal in the same folder.
  'ctrl+shift+d',
  ...['alt+backspace', 'delete', 'alt+left', 'alt+right', 'alt+shift+left', 'alt+shift+right'],
  ...['cmd+left', 'cmd+right', 'cmd+shift+left', 'cmd+shift+right'],
  ...['enter', 'escape', 'tab', 'space', 'up', 'down', 'left', 'right'],
])

const TAB_SWITCH =
  /^(?:cmd\+(?:[1-9]|grave)|cmd\+shift\+(?:bracketleft|bracketright|grave)|ctrl\+(?:shift\+)?tab|cmd\+alt\+(?:left|right))$/

/** Whether Windows runs what is selected as administrator with this chord. */
export function isWin32ElevationChord(combo: string): boolean {
  const { key, modifiers = [] } = normalizeCombo(combo) ?? {}
  const holds = (name: Modifier) => modifiers.includes(name)
  return key === 'enter' && holds('shift') && (holds('ctrl') || holds('cmd')) && !holds('alt')
}

export function isTabSwitchChord(combo: string): boolean {
  return TAB_SWITCH.test(normalizeCombo(combo)?.signature ?? '')
}

/** The chord that types a character on a United States keyboard; undefined for shifted signs and all others. */
export function win32CharToChord(char: string): NormalizedChord | undefined {
  if (char === ' ') return normalizeCombo('space')
  if (char === '\t') return normalizeCombo('tab')
  if (char === '\n') return normalizeCombo('enter')
  if (/^[A-Z]$/.test(char)) return normalizeCombo(`shift+${char}`)
  return /^[a-z\d,./\\;'`[\]=-]$/.test(char) ? normalizeCombo(char) : undefined
}
