/** The names of the modifiers, in the order in which a chord has them. */
export const MOD_ORDER = ['cmd', 'ctrl', 'option', 'shift', 'fn'] as const
/**
 * Taken from the array, so a modifier added to MOD_ORDER makes MOD_WORDS fail to compile until it
 * has spellings.
 */
export type ModifierName = (typeof MOD_ORDER)[number]

/**
 * Turns the lists round into a map from spelling to name, so "command" finds cmd. A spelling under
 * two names would keep the later one. Lookups use lowercased text, so the spellings have to be in
 * lower case.
 */
const names = <Name extends string>(spellings: Record<Name, string[]>): ReadonlyMap<string, Name> =>
  new Map(
    Object.entries<string[]>(spellings).flatMap(([name, all]) => all.map((word) => [word, name as Name])),
  )

/**
 * The patterns in key-combo.ts take the words from here but write out the four symbols themselves,
 * so a new symbol must be added there too.
 */
export const MOD_WORDS = names<ModifierName>({
  cmd: ['⌘', 'cmd', 'command', 'meta', 'mod'],
  ctrl: ['⌃', 'ctrl', 'control', 'ctl'],
  option: ['⌥', 'opt', 'option', 'alt'],
  shift: ['⇧', 'shift'],
  fn: ['fn'],
})

/**
 * Signs are named by themselves, so "Command-Period" and "Cmd+." end as the same chord.
 */
export const KEY_WORDS = names({
  esc: ['esc', 'escape', '⎋'],
  enter: ['enter', 'return', '↩', '⏎', '↵'],
  tab: ['tab', '⇥'],
  space: ['space', 'spacebar', 'space bar', '␣'],
  backspace: ['backspace', '⌫'],
  delete: ['delete', 'del', 'forward delete', '⌦'],
  home: ['home', '↖'],
  end: ['end', '↘'],
  pageup: ['pageup', 'page up', 'pgup', 'pg up', '⇞'],
  pagedown: ['pagedown', 'page down', 'pgdn', 'pg dn', 'pgdown', '⇟'],
  insert: ['insert', 'ins'],
  up: ['up', 'up arrow', 'arrow up', '↑'],
  down: ['down', 'down arrow', 'arrow down', '↓'],
  left: ['left', 'left arrow', 'arrow left', '←'],
  right: ['right', 'right arrow', 'arrow right', '→'],
  ',': ['comma'],
  '.': ['period', 'dot', 'full stop'],
  '/': ['slash', 'forward slash'],
  '\\': ['backslash', 'back slash'],
  ';': ['semicolon'],
  "'": ['apostrophe', 'quote'],
  '`': ['backtick', 'backquote', 'grave', 'grave accent'],
  '+': ['plus', 'plus sign'],
  '-': ['minus', 'minus sign', 'hyphen', 'dash'],
  '=': ['equals', 'equal', 'equal sign', 'equals sign'],
  '[': ['left bracket', 'open bracket'],
  ']': ['right bracket', 'close bracket'],
})
