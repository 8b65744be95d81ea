import { normalizeCombo } from '../../../shared/desktop/keys.ts'

/** Whether the chord switches to another application. */
export const isAppSwitchChord = (combo: string): boolean =>
  /^cmd\+(?:shift\+)?tab$/.test(normalizeCombo(combo)?.signature ?? '')
