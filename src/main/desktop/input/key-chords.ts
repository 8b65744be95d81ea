// A chord is written as on a Mac ("cmd+shift+t"); "cmd" is the Control key where there is no Command key.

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

/** Converts modifiers for the Windows helper, where "cmd" is Control. */
export function win32Modifiers(modifiers: readonly Modifier[]): Modifier[] {
  return [...new Set(modifiers.map((name) => (name === 'cmd' ? 'ctrl' : name)))]
}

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

const OTHER_KEYS = new Set(['tab', 'home', 'end', 'insert'])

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

/**
 * The chords that may be pressed without a judgement of what they do: none of them quits an application, hides
 * the user's windows, locks the screen or deletes more than text that is being edited. A closed tab comes back
 * with "cmd+shift+t".
 */
export const ALLOWED_COMBOS: ReadonlySet<string> = new Set([
  ...['cmd+n', 'cmd+shift+n', 'cmd+t', 'cmd+w', 'cmd+shift+t'],
  ...['cmd+s', 'cmd+f', 'cmd+l'],
  ...['cmd+a', 'cmd+c', 'cmd+v', 'cmd+alt+v', 'cmd+z', 'cmd+shift+z'],
  // Settings, sending a form, the system's search, other applications and windows.
  ...['cmd+comma', 'cmd+enter', 'cmd+space', 'cmd+tab', 'cmd+grave'],
  // Pictures of the screen, and hidden files.
  ...['cmd+shift+4', 'cmd+shift+5', 'cmd+shift+period'],
  // A browser's history, bookmarks, downloads and split view.
  ...['cmd+y', 'cmd+alt+b', 'cmd+shift+j', 'cmd+alt+n'],
  // The views of the notes, the search in all of them, and an attachment.
  ...['cmd+1', 'cmd+2', 'cmd+3', 'cmd+alt+f', 'cmd+shift+a'],
  // A new tab of the Windows terminal in the same folder.
  'ctrl+shift+d',
  ...['alt+backspace', 'delete', 'alt+left', 'alt+right', 'alt+shift+left', 'alt+shift+right'],
  ...['cmd+left', 'cmd+right', 'cmd+shift+left', 'cmd+shift+right'],
  ...['enter', 'escape', 'tab', 'space', 'up', 'down', 'left', 'right'],
])

const TAB_SWITCH =
  /^(?:cmd\+(?:[1-9]|grave)|cmd\+shift\+(?:bracketleft|bracketright|grave)|ctrl\+(?:shift\+)?tab|cmd\+alt\+(?:left|right))$/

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
export function isKeyName(key: string): boolean {
  return /^(?:[a-z\d]|f(?:[1-9]|1\d|20))$/.test(key) || KEY_ALIASES.get(key) === key || OTHER_KEYS.has(key)
}

/** Whether Windows runs what is selected as administrator with this chord. */
export function isWin32ElevationChord(combo: string): boolean {
  const { key, modifiers = [] } = normalizeCombo(combo) ?? {}
  const holds = (name: Modifier) => modifiers.includes(name)
  return key === 'enter' && holds('shift') && (holds('ctrl') || holds('cmd')) && !holds('alt')
}

export function isTabSwitchChord(combo: string): boolean {
  return TAB_SWITCH.test(normalizeCombo(combo)?.signature ?? '')
}

/** The chord that types a character on a United States keyboard; undefined for shifted signs and all others. */
export function win32CharToChord(char: string): NormalizedChord | undefined {
  if (char === ' ') return normalizeCombo('space')
  if (char === '\t') return normalizeCombo('tab')
  if (char === '\n') return normalizeCombo('enter')
  if (/^[A-Z]$/.test(char)) return normalizeCombo(`shift+${char}`)
  return /^[a-z\d,./\\;'`[\]=-]$/.test(char) ? normalizeCombo(char) : undefined
}
