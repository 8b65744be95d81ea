import { cleanInline } from '../../../../shared/page-text/markup.ts'
import { KEY_WORDS, MOD_ORDER, MOD_WORDS, type ModifierName } from './key-names.ts'

export interface KeyComboOptions {
  /** Accepts a key without modifiers, as shortcut tables list them. Elsewhere "P" is rather a word than a key. */
  loose?: boolean
}

const COMBO_MAX = 60
const MODIFIER_WORD = [...MOD_WORDS.keys()].filter((word) => /^[a-z]/.test(word)).join('|')
const MODIFIER = new RegExp(
  String.raw`^(?:([⌘⌃⇧⌥])\s*(?:\+\s*(?=\S))?|(${MODIFIER_WORD})(?:\s*[+-]\s*|\s+(?=\S)))`,
  'i',
)
const SENTENCE_END = /[.!?]$/
/** A modifier before the sign makes it a key, as in "Cmd+." and "⌃⌥⌘?". */
const SIGN_AS_KEY = new RegExp(
  String.raw`(?:[⌘⌃⇧⌥]\s*\+?|\b(?:${MODIFIER_WORD})(?:\s*[+-]|\s))\s*[.!?]$`,
  'i',
)
const PUNCTUATION = /^[`'"~!@#$%^&*()_+\-=[\]{}\\|;:,.<>/?§]$/
const STRICT_ALONE: ReadonlySet<string> = new Set(['esc', 'enter', 'tab', 'space'])
/** Some pages hold both keys and hide one of them, which leaves "Command Ctrl +S". */
const EITHER_COMMAND =
  /\b(?:(?:cmd|command)\s?\/\s?(?:ctrl|control)|(?:ctrl|control)\s?\/\s?(?:cmd|command)|command ctrl)\b/gi
const WRITTEN_SEPARATOR = /\s?, ?then\s|\sthen\s|\sfollowed by\s|\s?,\s(?=\S)/i

/** Pages that are written for all systems name both keys, as in "Ctrl/Cmd + K". */
export const withMacCommand = (text: string): string => text.replace(EITHER_COMMAND, 'cmd')

function keyName(text: string, hasModifier: boolean): string | undefined {
  const lower = text.toLowerCase()
  const range = /^(\d)\s?-\s?(\d)$/.exec(text)
  return (
    KEY_WORDS.get(lower) ??
    /^f(?:1?[1-9]|10)$/.exec(lower)?.[0] ??
    /^[a-z\d]$/.exec(lower)?.[0] ??
    PUNCTUATION.exec(text)?.[0] ??
    /^(?:number|digit)\s?(\d)$/.exec(lower)?.[1] ??
    (range && hasModifier ? `${range[1]}-${range[2]}` : undefined)
  )
}

function standsAlone(text: string, key: string, loose: boolean): boolean {
  const isFunctionKey = /^f\d/.test(key)
  if (isFunctionKey || KEY_WORDS.has(text.toLowerCase()))
    return loose || isFunctionKey || STRICT_ALONE.has(key)
  return loose && /^[a-z\d?/]$/.test(key)
}

/** Reads one chord, such as "⇧⌘P" or "Command-Shift-P", as "cmd+shift+p". */
export function parseChord(text: string, loose = false): string | null {
  const held = new Set<ModifierName>()
  let rest = text.trim()
  for (let found = MODIFIER.exec(rest); found; found = MODIFIER.exec(rest)) {
    held.add(MOD_WORDS.get((found[1] ?? found[2]!).toLowerCase())!)
    rest = rest.slice(found[0].length)
  }
  const written = rest.replace(/ keys?$/i, '').trim()
  const key = keyName(written, held.size > 0)
  if (!key || (held.size === 0 && !standsAlone(written, key, loose))) return null
  return [...MOD_ORDER.filter((name) => held.has(name)), key].join('+')
}

function chordSequence(parts: readonly string[]): string | null {
  const chords = parts.map((part) => parseChord(part, true))
  return chords.includes(null) ? null : chords.join(' ')
}

/** "⌘K ⌘S", but neither "⌘K or ⌘S" nor "⌘ + K". */
function isSymbolSequence(tokens: readonly string[]): boolean {
  return (
    (tokens.length === 2 || tokens.length === 3) &&
    /^[⌘⌃⌥⇧]+[^⌘⌃⌥⇧]/.test(tokens[0]!) &&
    !tokens.some((token) => /^(?:or|and|then|\+|-)$/i.test(token))
  )
}

/** Reads how documentation writes a key combination. Returns null for anything else, and for alternatives. */
export function parseKeyCombo(text: string, { loose = false }: KeyComboOptions = {}): string | null {
  const inline = cleanInline(text.replaceAll('**', '').replace(/`([^`\s][^`]*)`/g, '$1'))
  const combo = withMacCommand(inline.replace(/[–−]/g, '-').replace(/ on (?:a )?mac(?:os)?\b.*$/i, ''))
    .replace(/ ?\([^\s)]{1,3}\)/g, '')
    .trim()
  if (!combo || combo.length > COMBO_MAX) return null
  if (combo.length > 3 && SENTENCE_END.test(combo) && !SIGN_AS_KEY.test(combo)) return null
  const tokens = combo.split(' ')
  const sequence = isSymbolSequence(tokens) ? chordSequence(tokens) : null
  if (sequence) return sequence
  const parts = combo.split(WRITTEN_SEPARATOR)
  return parts.length === 2 || parts.length === 3 ? chordSequence(parts) : parseChord(combo, loose)
}
