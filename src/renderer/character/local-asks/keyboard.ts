/*
 * Turns an ask for a single key press into a chord for the given platform, with a label to show.
 * localKeyboardIntent lowers and trims the ask and refuses what is not plain. It then tries the
 * explicit form, "press" or "hit" with named keys, and after that the table of named shortcuts.
 * Both paths return the same KeyboardIntent, and null means that the ask is not handled here.
 */
import { stripLeadFiller } from '../../../shared/asks/lead-ins.ts'
import { isKeyName, normalizeCombo } from '../../../shared/desktop/keys.ts'
import { NUMBER_WORD_VALUES } from '../../../shared/speech/number-words.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { capitalised } from '../../../shared/util/words.ts'

export interface KeyboardIntent {
  /** A chord such as "cmd+shift+t", or "AudioPlay" for the media key. */
  combo: string
  label: string
  /** The chord is the browser's Back or Forward. */
  history?: true
}

/** In the order in which a chord is written. */
const MODIFIERS = [
  { name: 'cmd', label: 'Cmd', words: /^(?:command|cmd|⌘)/ },
  { name: 'ctrl', label: 'Ctrl', words: /^(?:control|ctrl|⌃)/ },
  { name: 'alt', label: 'Alt', words: /^(?:option|opt|alt|⌥)/ },
  { name: 'shift', label: 'Shift', words: /^(?:shift|⇧)/ },
]
/**
 * A modifier written as a word needs a separator after it, so "controls" is not cut into "control"
 * and "s". A symbol needs none, as in "⌘t".
 */
const MODIFIER_PREFIX = /^(?:(?:command|cmd|control|ctrl|option|opt|alt|shift)(?: ?[+-] ?|,? )|[⌘⌃⌥⇧] ?\+? ?)/

/** People say these names of keys, and nobody writes them in a chord. */
const SPOKEN_KEYS = new Map([
  ...['up', 'down', 'left', 'right'].flatMap((key) =>
    [`${key} arrow`, `arrow ${key}`].map((words) => [words, key] as const),
  ),
  ...Object.entries({
    'space bar': 'space',
    'forward delete': 'delete',
    'left bracket': 'bracketleft',
    'right bracket': 'bracketright',
  }),
])

const MEDIA_KEY_RE = /^(?:media(?: playback)?|(?:media )?play[ /-]?pause)$/

/**
 * Takes what is left once the modifiers are removed. Single letters and digits are settled before
 * the function keys, so a lone "f" is the letter. The test for no modifiers near the end refuses a
 * chord where one key is expected.
 */
function keyOf(words: string, platform: string): string | undefined {
  if (words === 'delete' && platform === 'darwin') return 'backspace'
  if (/^[a-z\d]$/.test(words)) return words
  const number = /^(?:function |f ?)(\w+)$/.exec(words)?.[1] ?? ''
  const n = NUMBER_WORD_VALUES.get(number) ?? (/^\d+$/.test(number) ? Number(number) : 0)
  // A number above 12 ends the search here, so "f13" is no key. Zero means that no number was
  // found, and a word such as "five" goes on to the lookup below.
  if (n > 0) return n <= 12 ? `f${n}` : undefined
  const chord = normalizeCombo(SPOKEN_KEYS.get(words) ?? words)
  return chord?.modifiers.length === 0 && isKeyName(chord.key) ? chord.key : undefined
}

/** Reads a lower-case "press …" or "hit …" ask. */
function parseExplicitKey(text: string, platform: string): KeyboardIntent | null {
  // The lazy group leaves a final " key" out, so "hit the delete key" gives "delete". Turning "
  // plus " into "+" lets the modifier loop read spoken and written chords alike.
  let keys = /^(?:press|hit) (?:the )?(.+?)(?: key)?$/.exec(text)?.[1]?.replaceAll(' plus ', '+').trim()
  if (!keys) return null
  if (MEDIA_KEY_RE.test(keys)) return { combo: 'AudioPlay', label: 'Press Play/Pause' }

  const said = new Set<(typeof MODIFIERS)[number]>()
  while (MODIFIER_PREFIX.test(keys)) {
    // The variable keys is reassigned in this loop, so the callback below would lose its narrowing
    // to a string. This constant keeps it.
    const rest = keys
    // The assertion holds because each form in MODIFIER_PREFIX is also matched by a row of
    // MODIFIERS. A new modifier must be added to both.
    const modifier = MODIFIERS.find(({ words }) => words.test(rest))!
    if (said.has(modifier)) return null
    said.add(modifier)
    keys = keys.replace(MODIFIER_PREFIX, '')
  }
  const key = keyOf(keys, platform)
  if (!key) return null
  // Filtering the table, not the set, puts the modifiers in table order: "shift plus control-T"
  // becomes "ctrl+shift+t".
  const held = MODIFIERS.filter((modifier) => said.has(modifier))
  return {
    combo: [...held.map(({ name }) => name), key].join('+'),
    label: `Press ${[...held.map(({ label }) => label), capitalised(key)].join('+')}`,
  }
}

interface Shortcut {
  said: RegExp
  label: string
  /** The chord on macOS. Elsewhere "cmd" becomes "ctrl", unless a chord of its own is given. */
  mac: string
  /**
   * Falls back to the chord in "other" when it is not given.
   */
  windows?: string
  other?: string
  history?: true
}

const SELECTION = phrase`(?: (?:the )?(?:selection|selected text))?`
const CURRENT = phrase`(?:(?:the|this|current|the current) )?`
const SWITCH = phrase`(?:(?:go|switch) to (?:the )?)?`
/**
 * Back and Forward need such a part or another mention of the page or browser, so "go back" alone
 * presses nothing.
 */
const IN_BROWSER = phrase` (?:a|one) page| in (?:the |my )?(?:browser|history)`

/**
 * The patterns are anchored at both ends, so an ask with extra words matches none of them. The
 * first matching row is used.
 */
const SHORTCUTS: Shortcut[] = [
  { said: phrase`^copy${SELECTION}$`, mac: 'cmd+c', label: 'Copy' },
  { said: /^paste(?: (?:the|from|from the) clipboard)?$/, mac: 'cmd+v', label: 'Paste' },
  { said: phrase`^cut${SELECTION}$`, mac: 'cmd+x', label: 'Cut' },
  { said: /^select all(?: text)?$/, mac: 'cmd+a', label: 'Select all' },
  { said: /^undo$/, mac: 'cmd+z', label: 'Undo' },
  { said: /^redo$/, mac: 'cmd+shift+z', windows: 'ctrl+y', label: 'Redo' },
  { said: phrase`^save(?: ${CURRENT}(?:file|document))?$`, mac: 'cmd+s', label: 'Save' },
  { said: /^(?:(?:open|create) (?:a )?)?new tab$/, mac: 'cmd+t', label: 'New tab' },
  { said: /^reopen (?:the )?(?:last )?(?:closed )?tab$/, mac: 'cmd+shift+t', label: 'Reopen tab' },
  { said: phrase`^close ${CURRENT}tab$`, mac: 'cmd+w', label: 'Close tab' },
  { said: phrase`^${SWITCH}next tab$`, mac: 'ctrl+tab', label: 'Next tab' },
  { said: phrase`^${SWITCH}(?:previous|prior) tab$`, mac: 'ctrl+shift+tab', label: 'Previous tab' },
  { said: /^zoom in$/, mac: 'cmd+equal', label: 'Zoom in' },
  { said: /^zoom out$/, mac: 'cmd+minus', label: 'Zoom out' },
  { said: /^(?:reset zoom|zoom (?:to )?100(?: percent|%)?)$/, mac: 'cmd+0', label: 'Reset zoom' },
  { said: /^(?:focus|select|go to) (?:the )?(?:address|url) bar$/, mac: 'cmd+l', label: 'Focus address bar' },
  {
    said: phrase`^(?:(?:go )?back${IN_BROWSER}|go (?:back )?to the (?:previous|last) page|(?:browser|navigate) back)$`,
    mac: 'cmd+bracketleft',
    other: 'alt+left',
    label: 'Back',
    history: true,
  },
  {
    said: phrase`^(?:(?:go )?forward${IN_BROWSER}|go forward again|(?:browser|navigate) forward)$`,
    mac: 'cmd+bracketright',
    other: 'alt+right',
    label: 'Forward',
    history: true,
  },
]

function namedShortcut(text: string, platform: string): KeyboardIntent | null {
  const shortcut = SHORTCUTS.find(({ said }) => said.test(text))
  if (!shortcut) return null
  // The defaults are evaluated from left to right, so "other" must stand before "windows", which
  // uses it. Redo gives "ctrl+y" on Windows and "ctrl+shift+z" on other systems, and Back gives
  // "alt+left" on both.
  const { mac, other = mac.replace('cmd', 'ctrl'), windows = other, label, history } = shortcut
  const combo = platform === 'darwin' ? mac : platform === 'win32' ? windows : other
  return { combo, label, ...(history && { history }) }
}

const POLITE_RE = /^(?:can|could|would|will) you (?:please )?/
/**
 * These words are refused wherever they stand, since the rest of such an ask would be lost: "press
 * enter when it loads" must not press Enter at once.
 */
const NOT_PLAIN_RE = phrase`\?|\b(?:don't|not|never|without|if|unless|when|while|until|before|after|then|and)\b`

/** Returns the chord for an ask that is one key press. A negated, conditional or compound ask gives null. */
export function localKeyboardIntent(text: string, platform: string): KeyboardIntent | null {
  const said = stripLeadFiller(oneLine(text)).toLowerCase()
  // After a polite opening the question mark is only manners, so "can you undo?" becomes "undo".
  // Without one it stays, and the next check refuses the ask.
  const value = POLITE_RE.test(said) ? trimEndChars(said.replace(POLITE_RE, ''), ' ?') : said
  if (NOT_PLAIN_RE.test(value)) return null
  // The final stop goes first, because "please" is recognised only at the very end: "redo,
  // please." becomes "redo, please" and then "redo".
  const bare = trimEndChars(value, '.!').replace(/,? please$/, '')
  return parseExplicitKey(bare, platform) ?? namedShortcut(bare, platform)
}
