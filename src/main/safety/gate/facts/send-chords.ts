import { chordOf } from '../../../../shared/desktop/keys.ts'

/** Mail programs send the draft on a chord without Return. */
const SEND_CHORDS: readonly [app: RegExp, chord: string][] = [
  [/^mail$/i, 'cmd+shift+d'],
  [/outlook/i, 'alt+s'],
]

export function isSendChord(combo: string, app: string): boolean {
  const key = chordOf(combo)
  return SEND_CHORDS.some(([name, chord]) => chord === key && name.test(app))
}
