import { normalizeCombo } from '../input/key-chords.ts'

/** Whether the chord goes to another application, as the user's own switching does. */
export const isAppSwitchChord = (combo: string): boolean =>
  /^cmd\+(?:shift\+)?tab$/.test(normalizeCombo(combo)?.signature ?? '')
