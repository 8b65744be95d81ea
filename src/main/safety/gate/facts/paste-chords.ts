/*
 * Recognises paste by matching what `chordOf` returns against the V chords and Shift+Insert.
 */
import { chordOf } from '../../../../shared/desktop/keys.ts'

const PASTE_CHORD_RE = /^(?:(?:cmd|ctrl)\+(?:alt\+)?(?:shift\+)?v|shift\+insert)$/

export const isPasteChord = (combo: string): boolean => PASTE_CHORD_RE.test(chordOf(combo))
