// A chord is written as on a Mac ("cmd+shift+t"); "cmd" is the Control key where there is no Command key.

/** A keyboard's keys, named after what they type on a United States keyboard. */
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
export type KeyName = (typeof KEY_NAMES)[number]

/** In the order in which a signature has them. */
const MOD_ORDER = ['cmd', 'ctrl', 'alt', 'shift'] as const
export type Modifier = (typeof MOD_ORDER)[number]

export interface NormalizedChord {
  /** The ordered modifiers and then the key. Equal for all spellings of a chord. */
  signature: string
  modifiers: Modifier[]
  key: string
}

export const MODIFIER_ALIASES: ReadonlyMap<string, Modifier> = new Map<string, Modifier>([
  ...MOD_ORDER.map((name) => [name, name] as const),
  ['command', 'cmd'],
  ['super', 'cmd'],
  ['meta', 'cmd'],
  ['control', 'ctrl'],
  ['option', 'alt'],
  ['opt', 'alt'],
])

/** The words for the Windows key, which is never pressed. */
export const WINDOWS_KEY_TOKENS: ReadonlySet<string> = new Set([
  'win',
  'windows',
  'winkey',
  'windows key',
  'lwin',
  'rwin',
])

const KEY_ALIASES = new Map(
  Object.entries({
    enter: ['return', 'kpenter', 'kp_enter', 'numpadenter'],
    escape: ['esc'],
    space: ['spacebar'],
    backspace: ['back_space', 'bksp'],
    delete: ['del', 'forwarddelete', 'forward_delete'],
    up: ['arrowup', 'uparrow', 'up_arrow'],
    down: ['arrowdown', 'downarrow', 'down_arrow'],
    left: ['arrowleft', 'leftarrow', 'left_arrow'],
    right: ['arrowright', 'rightarrow', 'right_arrow'],
    pageup: ['page_up', 'page up', 'pgup'],
    pagedown: ['page_down', 'page down', 'pgdn', 'pgdown'],
    comma: [','],
    period: ['.', 'dot'],
    grave: ['`', 'backtick'],
    slash: ['/'],
    backslash: ['\\'],
    semicolon: [';'],
    quote: ["'", 'apostrophe'],
    minus: ['-', 'hyphen'],
    equal: ['=', 'equals', 'plus'],
    bracketleft: ['['],
    bracketright: [']'],
  }).flatMap(([key, aliases]) => [key, ...aliases].map((alias) => [alias, key] as const)),
)

/** Menus show "⌘?" for the chord with Shift and the slash key. */
const KEYS_WITH_SHIFT = new Map(
  Object.entries({
    '?': 'slash',
    '<': 'comma',
    '>': 'period',
    '{': 'bracketleft',
    '}': 'bracketright',
    '|': 'backslash',
    ':': 'semicolon',
    '"': 'quote',
    _: 'minus',
    '~': 'grave',
  }),
)

/** Keys that a compact keyboard has only together with fn. */
const FN_COMBO_REWRITES = new Map([
  ['plus', 'shift+equal'],
  ['fn+delete', 'delete'],
  ['fn+backspace', 'delete'],
  ['fn+up', 'pageup'],
  ['fn+down', 'pagedown'],
  ['fn+left', 'home'],
  ['fn+right', 'end'],
])

export function comboParts(combo: string): string[] {
  return combo.split('+').map((part) => part.trim().toLowerCase())
}

/** Undefined when the text isn't one key with any number of modifiers. */
export function normalizeCombo(combo: string): NormalizedChord | undefined {
  const rewritten = FN_COMBO_REWRITES.get(combo.replace(/\s/g, '').toLowerCase())
  const parts = comboParts(rewritten ?? combo)
  const held = new Set(parts.map((part) => MODIFIER_ALIASES.get(part)))
  const [key, ...others] = parts.filter((part) => !MODIFIER_ALIASES.has(part))
  if (!key || others.length > 0) return undefined
  const unshifted = parts.length > 1 ? KEYS_WITH_SHIFT.get(key) : undefined
  if (unshifted) held.add('shift')
  const modifiers = MOD_ORDER.filter((name) => held.has(name))
  const canonical = unshifted ?? KEY_ALIASES.get(key) ?? key
  return { signature: [...modifiers, canonical].join('+'), modifiers, key: canonical }
}

/** Converts modifiers for the Windows helper, where "cmd" is Control. */
export function win32Modifiers(modifiers: readonly Modifier[]): Modifier[] {
  return [...new Set(modifiers.map((name) => (name === 'cmd' ? 'ctrl' : name)))]
}

/** The form in which chords are compared. A text that is no chord stays as it is. */
export const chordOf = (text: string): string => normalizeCombo(text)?.signature ?? text.trim().toLowerCase()

const MODIFIER_SIGNS = new Map([
  ['⌘', 'cmd'],
  ['⌃', 'ctrl'],
  ['⌥', 'alt'],
  ['⇧', 'shift'],
])
/** Menus show keys by these signs too, as in "⌘⌫". */
const KEY_SIGNS = new Map([
  ...['↩', '⏎', '⌅'].map((sign) => [sign, 'enter'] as const),
  ...Object.entries({ '⌫': 'backspace', '⌦': 'delete', '⇥': 'tab', '⎋': 'escape', '␣': 'space' }),
  ...Object.entries({ '←': 'left', '→': 'right', '↑': 'up', '↓': 'down' }),
])
const LOOSE_COMBO = new RegExp(`^((?:(?:${[...MODIFIER_ALIASES.keys()].join('|')})[\\s+-]+)+)(\\S.*)$`, 'i')

/** Rewrites "⌘⇧S", "command s" and "cmd-s" with plus signs, and names the plus key. Other texts stay as they are. */
export function plainCombo(text: string): string {
  if (isKeyName(normalizeCombo(text)?.key ?? '')) return text
  const spelled = text.trim().replace(/[⌘⌃⌥⇧]/g, (sign) => `${MODIFIER_SIGNS.get(sign)}+`)
  const [, modifiers = '', key = spelled] = LOOSE_COMBO.exec(spelled) ?? []
  const name = key === '+' ? 'plus' : (KEY_SIGNS.get(key) ?? key)
  return [...modifiers.split(/[\s+-]+/).filter(Boolean), name].join('+')
}

/** Whether a keyboard has a key of this canonical name. */
export const isKeyName = (key: string): key is KeyName => KEY_NAMES.some((name) => name === key)

/** Return in any spelling, with any modifiers except Shift or Alt alone, which only break a line. */
export const isSubmitChord = (combo: string): boolean =>
  /^(?:(?!(?:alt|shift)\+enter$).+\+)?enter$/.test(normalizeCombo(combo)?.signature ?? '')
