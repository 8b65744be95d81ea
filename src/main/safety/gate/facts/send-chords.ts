import { normalizeCombo } from '../../../desktop/input/key-chords.ts'

/** Mail programs send the draft on a chord without Return. */
const SEND_CHORDS: readonly [app: RegExp, chord: string][] = [
  [/^mail$/i, 'cmd+shift+d'],
  [/outlook/i, 'alt+s'],
]

export function isSendChord(combo: string, app: string): boolean {
  const key = normalizeCombo(combo)?.signature
  return SEND_CHORDS.some(([name, chord]) => chord === key && name.test(app))
}
