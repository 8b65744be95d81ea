import type { AtlasCommand } from '../../../../shared/atlas/document.ts'
import { parseChord } from '../../docs/keys/key-combo.ts'
import type { Rankable } from '../ranking/rankable.ts'

const CHORD =
  /(?:(?:[⌘⌃⌥⇧]|\b(?:cmd|command|ctrl|control|shift|alt|opt|option)\b)[ +-]*)+(?:f\d{1,2}\b|[^\s+])/i

/** "Ctrl+J" on Windows is "Cmd+J" on a Mac, and people mix them up. */
const chordOf = (text: string): string | undefined => parseChord(text)?.replace('ctrl', 'cmd')

/** Finds what a key combination does that an ask names: "what does cmd J do?" */
export function commandsOnKeys(ask: string, commands: readonly Rankable<AtlasCommand>[]): AtlasCommand[] {
  const asked = chordOf(CHORD.exec(ask)?.[0] ?? '')
  return asked ? commands.map(({ row }) => row).filter(({ keys }) => keys && chordOf(keys) === asked) : []
}
