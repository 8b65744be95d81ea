/*
 * Prepares on-screen instructions for a voice in two independent ways. One spells key chords out
 * by looking up each key in a shared table, and the other reduces an instruction to a single
 * sentence. Neither calls the other, so a caller that needs both has to apply both.
 */
import { oneLine } from '../util/one-line.ts'
import { stripAudioTags } from './audio-tags.ts'
import { sentencesOf } from './sentences.ts'

const LINE_MAX = 240

/**
 * Inverted from spoken word to spellings, so that each lower-case spelling or glyph finds its
 * word: both "opt" and "⌥" give "Option".
 */
const KEY_WORDS = new Map(
  Object.entries({
    Command: 'cmd command ⌘',
    Control: 'ctrl control ⌃',
    Option: 'opt option alt ⌥',
    Shift: 'shift ⇧',
    Function: 'fn',
    Return: 'enter return ↩',
    Escape: 'esc escape',
    Space: 'space',
    Tab: 'tab',
    Delete: 'delete backspace',
    Up: 'up',
    Down: 'down',
    Left: 'left',
    Right: 'right',
  }).flatMap(([word, keys]) => keys.split(' ').map((key) => [key, word] as const)),
)

/**
 * No chord ends in "+", so splitting at "+" never yields an empty key.
 */
const CHORD_RE =
  /(?<!\w)(?:(?:cmd|command|ctrl|control|opt|option|alt|shift|fn|[⌘⌃⌥⇧])\+){1,5}(?:(?:f\d{1,2}|enter|return|esc|escape|space|tab|delete|backspace|up|down|left|right|[a-z\d])(?!\w)|[,./;[\]`=-])/gi
const GLYPH_CHORD_RE = /[⌘⌃⌥⇧]{1,4}[a-z\d](?!\w)/gi

/**
 * A key without an entry is said in capitals, as "f12" becomes "F12".
 */
const spell = (keys: string[]) =>
  keys.map((key) => KEY_WORDS.get(key.toLowerCase()) ?? key.toUpperCase()).join(' ')

/** Spells key chords out for speech: "cmd+shift+s" and "⌘⇧S" become "Command Shift S". */
export const speakKeys = (text: string): string =>
  text
    .replace(CHORD_RE, (chord) => spell(chord.split('+')))
    .replace(GLYPH_CHORD_RE, (chord) => spell([...chord]))

const STEP_NUMBER = /^(?:step )?\d{1,2}[.):] /i
/**
 * Matches only a whole sentence of praise, so "Great, click Save." still counts as an instruction.
 */
const PRAISE =
  /^(?:great|perfect|nice|good|excellent|awesome|well done|got it|ok(?:ay)?|all ?right|sure|thanks)(?: (?:job|work|going|start))?[.!]+$/i

/** Returns the first sentence of an instruction that says what to do, without markup and with a closing mark. */
export function stepExplanation(say: string): string {
  // The number goes before the split, or "2." could pass for a sentence.
  const plain = oneLine(stripAudioTags(say).replace(/[*_`#]/g, '')).replace(STEP_NUMBER, '')
  const sentences = sentencesOf(plain)
  // When all is praise, the first sentence is still said.
  const sentence = sentences.find((each) => !PRAISE.test(each)) ?? sentences[0] ?? ''
  // Drops the last, possibly broken word after the cut.
  if (sentence.length > LINE_MAX) return `${sentence.slice(0, LINE_MAX - 4).replace(/ \S*$/, '')}…`
  return !sentence || /[.!?…。！？]["'”’)\]]*$/.test(sentence) ? sentence : `${sentence}.`
}
