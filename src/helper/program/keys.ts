const KEY_NAMES = [
  ...['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i', 'j', 'k', 'l', 'm'],
  ...['n', 'o', 'p', 'q', 'r', 's', 't', 'u', 'v', 'w', 'x', 'y', 'z'],
  ...['0', '1', '2', '3', '4', '5', '6', '7', '8', '9'],
  ...['enter', 'escape', 'tab', 'space', 'backspace', 'delete', 'insert'],
  ...['up', 'down', 'left', 'right', 'home', 'end', 'pageup', 'pagedown'],
  ...['comma', 'period', 'slash', 'backslash', 'semicolon', 'quote', 'grave', 'minus', 'equal'],
  ...['bracketleft', 'bracketright'],
  ...['f1', 'f2', 'f3', 'f4', 'f5', 'f6', 'f7', 'f8', 'f9', 'f10'],
  ...['f11', 'f12', 'f13', 'f14', 'f15', 'f16', 'f17', 'f18', 'f19', 'f20'],
] as const

/** A key, named after what it types on a US keyboard. */
export type KeyName = (typeof KEY_NAMES)[number]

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

const MODIFIERS: Record<string, keyof Modifiers> = {
  cmd: 'cmd',
  command: 'cmd',
  meta: 'cmd',
  super: 'cmd',
  ctrl: 'ctrl',
  control: 'ctrl',
  alt: 'alt',
  option: 'alt',
  opt: 'alt',
  shift: 'shift',
}

const noModifiers = (): Modifiers => ({ cmd: false, ctrl: false, alt: false, shift: false })

/** Reads "cmd+shift+k"; undefined when it doesn't name exactly one key. */
export function parseChord(text: string): Chord | undefined {
  const held = noModifiers()
  let key: KeyName | undefined
  for (const word of text.toLowerCase().split('+')) {
    const name = word.trim()
    if (Object.hasOwn(MODIFIERS, name)) {
      held[MODIFIERS[name]!] = true
      continue
    }
    const found = KEY_NAMES.find((each) => each === name)
    if (!found || key) return undefined
    key = found
  }
  return key && { key, ...held }
}

/** Reads "cmd+shift", "cmd,shift" or "none"; undefined when a word is no modifier. */
export function parseModifiers(text: string): Modifiers | undefined {
  const held = noModifiers()
  if (text === 'none') return held
  for (const word of text.toLowerCase().split(/[+,]/)) {
    if (!Object.hasOwn(MODIFIERS, word)) return undefined
    held[MODIFIERS[word]!] = true
  }
  return held
}

/** Writes a chord as `parseChord` reads it. */
export function chordText({ key, ...held }: Chord): string {
  const names = (['cmd', 'ctrl', 'alt', 'shift'] as const).filter((name) => held[name])
  return [...names, key].join('+')
}
