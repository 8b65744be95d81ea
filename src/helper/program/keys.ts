import { isKeyName, type KeyName, MODIFIER_ALIASES } from '../../shared/desktop/keys.ts'

/** What the keys of punctuation type there. */
export const PUNCTUATION: Readonly<Partial<Record<KeyName, string>>> = {
  comma: ',',
  period: '.',
  slash: '/',
  backslash: '\\',
  semicolon: ';',
  quote: "'",
  grave: '`',
  minus: '-',
  equal: '=',
  bracketleft: '[',
  bracketright: ']',
}

export interface Modifiers {
  cmd: boolean
  ctrl: boolean
  alt: boolean
  shift: boolean
}

/** One key, and what is held down with it. */
export interface Chord extends Modifiers {
  key: KeyName
}

const noModifiers = (): Modifiers => ({ cmd: false, ctrl: false, alt: false, shift: false })

/** Reads "cmd+shift+k"; undefined when it doesn't name exactly one key. */
export function parseChord(text: string): Chord | undefined {
  const held = noModifiers()
  let key: KeyName | undefined
  for (const word of text.toLowerCase().split('+')) {
    const name = word.trim()
    const modifier = MODIFIER_ALIASES.get(name)
    if (modifier) {
      held[modifier] = true
      continue
    }
    if (!isKeyName(name) || key) return undefined
    key = name
  }
  return key && { key, ...held }
}

/** Reads "cmd+shift", "cmd,shift" or "none"; undefined when a word is no modifier. */
export function parseModifiers(text: string): Modifiers | undefined {
  const held = noModifiers()
  if (text === 'none') return held
  for (const word of text.toLowerCase().split(/[+,]/)) {
    const modifier = MODIFIER_ALIASES.get(word)
    if (!modifier) return undefined
    held[modifier] = true
  }
  return held
}

/** Writes a chord as `parseChord` reads it. */
export function chordText({ key, ...held }: Chord): string {
  const names = (['cmd', 'ctrl', 'alt', 'shift'] as const).filter((name) => held[name])
  return [...names, key].join('+')
}
