import { type Modifier, normalizeCombo } from '../../../shared/desktop/keys.ts'

const SELECTING: readonly Modifier[] = ['shift']
const BY_WORDS: readonly Modifier[] = ['shift', 'alt', 'cmd']

/** The keys that move the cursor or the focus, each with the modifiers with which it still only moves or selects. */
const MOVING = new Map<string, readonly Modifier[]>([
  ['left', BY_WORDS],
  ['right', BY_WORDS],
  // With Command, Down opens the selected file in a list of files.
  ...['up', 'down', 'home', 'end', 'pageup', 'pagedown', 'tab'].map((key) => [key, SELECTING] as const),
])

/** Select all, undo and save. */
const COMMANDS = ['cmd+a', 'cmd+z', 'cmd+s']

/** Whether the chord only moves, selects, undoes or saves. Any other may send or delete something in some application. */
export function isPlainKey(combo: string): boolean {
  const chord = normalizeCombo(combo)
  if (!chord) return false
  const { signature, key, modifiers } = chord
  const harmless = MOVING.get(key)
  return (
    COMMANDS.includes(signature) ||
    (harmless !== undefined && modifiers.every((modifier) => harmless.includes(modifier)))
  )
}
