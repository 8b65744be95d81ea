/** One key press: which key, and what is held down with it. */
export interface Chord {
  /** The key's place on the keyboard ("KeyK", "Enter"). */
  code: string
  meta: boolean
  ctrl: boolean
  alt: boolean
  shift: boolean
}

export interface Key {
  code: string
  /** The key's value alone and with shift: a character, or the key's name. */
  keys: [string, string]
  keyCode: number
  /** What it types, where that is not the character itself. */
  text?: string
}

const named = (code: string, keyCode: number, text?: string): Key => ({
  code,
  keys: [code, code],
  keyCode,
  text,
})
const range = (count: number) => [...Array(count).keys()]

const allKeys: Key[] = [
  ...[...'abcdefghijklmnopqrstuvwxyz'].map((letter): Key => {
    const capital = letter.toUpperCase()
    return { code: `Key${capital}`, keys: [letter, capital], keyCode: capital.charCodeAt(0) }
  }),
  ...range(10).map((n): Key => ({ code: `Digit${n}`, keys: [`${n}`, ')!@#$%^&*('[n]!], keyCode: 48 + n })),
  { code: 'Backquote', keys: ['`', '~'], keyCode: 192 },
  { code: 'Minus', keys: ['-', '_'], keyCode: 189 },
  { code: 'Equal', keys: ['=', '+'], keyCode: 187 },
  { code: 'BracketLeft', keys: ['[', '{'], keyCode: 219 },
  { code: 'BracketRight', keys: [']', '}'], keyCode: 221 },
  { code: 'Backslash', keys: ['\\', '|'], keyCode: 220 },
  { code: 'Semicolon', keys: [';', ':'], keyCode: 186 },
  { code: 'Quote', keys: ["'", '"'], keyCode: 222 },
  { code: 'Comma', keys: [',', '<'], keyCode: 188 },
  { code: 'Period', keys: ['.', '>'], keyCode: 190 },
  { code: 'Slash', keys: ['/', '?'], keyCode: 191 },
  { code: 'Space', keys: [' ', ' '], keyCode: 32 },
  named('Enter', 13, '\r'),
  named('Tab', 9),
  named('Escape', 27),
  named('Backspace', 8),
  named('Delete', 46),
  named('Insert', 45),
  named('Home', 36),
  named('End', 35),
  named('PageUp', 33),
  named('PageDown', 34),
  named('ArrowLeft', 37),
  named('ArrowUp', 38),
  named('ArrowRight', 39),
  named('ArrowDown', 40),
  ...range(20).map((n) => named(`F${n + 1}`, 112 + n)),
]

const otherNames: Record<string, string> = {
  return: 'enter',
  esc: 'escape',
  left: 'arrowleft',
  up: 'arrowup',
  right: 'arrowright',
  down: 'arrowdown',
  plus: '+',
  grave: '`',
}

/** The modifiers by all their names. */
export const modifierNames: Record<string, 'meta' | 'ctrl' | 'alt' | 'shift'> = {
  cmd: 'meta',
  command: 'meta',
  meta: 'meta',
  super: 'meta',
  cmdorctrl: 'meta',
  commandorcontrol: 'meta',
  ctrl: 'ctrl',
  control: 'ctrl',
  alt: 'alt',
  option: 'alt',
  opt: 'alt',
  shift: 'shift',
}

export function keyAt(code: string): Key {
  return allKeys.find((key) => key.code === code)!
}

/** The key that types a character, and whether shift is held for it. */
export function keyFor(character: string): { key: Key; shift: boolean } | undefined {
  const key = allKeys.find(({ keys }) => keys.includes(character))
  return key && { key, shift: key.keys[0] !== character }
}

/** Reads "cmd+shift+k", "Alt+Space" or "CommandOrControl+J"; undefined when it names no key. */
export function parseChord(text: string): Chord | undefined {
  const chord: Chord = { code: '', meta: false, ctrl: false, alt: false, shift: false }
  // A plus sign at the end is the key itself.
  for (const word of text.toLowerCase().split(/\+(?!$)/)) {
    const modifier = modifierNames[word]
    if (modifier) {
      chord[modifier] = true
      continue
    }
    const name = otherNames[word] ?? word
    const key = allKeys.find((each) => each.code.toLowerCase() === name || each.keys.includes(name))
    if (!key || chord.code) return undefined
    chord.code = key.code
  }
  return chord.code ? chord : undefined
}

const keySigns: Record<string, string> = {
  Space: 'Space',
  Enter: '↩',
  Tab: '⇥',
  Escape: '⎋',
  Backspace: '⌫',
  ArrowLeft: '←',
  ArrowUp: '↑',
  ArrowRight: '→',
  ArrowDown: '↓',
}

/** How menus show a chord ("⇧⌘K"). */
export function chordSigns(text: string): string {
  const chord = parseChord(text)
  if (!chord) return ''
  const signs = [chord.ctrl && '⌃', chord.alt && '⌥', chord.shift && '⇧', chord.meta && '⌘']
  const key = keySigns[chord.code] ?? keyAt(chord.code).keys[0].toUpperCase()
  return signs.filter(Boolean).join('') + key
}
