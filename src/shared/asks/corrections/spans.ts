/*
 * Locates stretches of text that a correction may replace, and splices the replacement in.
 * Positions are character offsets into the very string that was searched, so a span must be
 * applied to that string before it changes. Stop words and verbs mark where a description or a
 * name ends.
 */
import { wordsOf } from '../../speech/word-count.ts'
import { phrase, wholeWords } from '../../util/phrase-pattern.ts'
import { trimEndChars } from '../../util/trim-chars.ts'
import { hasVerbHead } from '../verbs.ts'

/**
 * `end` is exclusive, as in `slice`.
 */
export interface TextSpan {
  start: number
  end: number
}

export interface ProperRun {
  start: number
  text: string
}

/** Words that are never part of the name of a thing. */
export const OBJECT_STOP_RE = phrase`
  ^(?:an?|the|my|our|your|his|her|their|its|this|that|these|those|all|some|any|it|me|them|you|we|is|are|was|be|
  in|on|at|to|from|with|for|of|into|about|by|up|and|or|then|but|not|please|can|could|would|will|does|did|jarn|
  (?:what|who|where|when|how)(?:'s)?|why|which)$`

/**
 * Words further than this from the head are not considered, so a longer description is matched in
 * part.
 */
const MAX_MODIFIERS = 3

/** Finds the words that describe `head`: "big red" in "open the big red folder". */
export function modifierSpanBeforeHead(text: string, head: string): TextSpan | null {
  const at = text.search(wholeWords(head))
  if (at < 0) return null
  const before = text.slice(0, at).trimEnd()
  const words = wordsOf(before).slice(-MAX_MODIFIERS)
  // In "open the big red folder" the last three words before the head are "the big red". The stop
  // is "the", which leaves "big red" at 9 to 16. Without a stop the index is -1 and all the words
  // count.
  const stop = words.findLastIndex((word) => OBJECT_STOP_RE.test(word) || hasVerbHead(word))
  const modifiers = words.slice(stop + 1).join(' ')
  // The words were joined with single spaces. If the text has other spacing there, the computed
  // start would be wrong, so no span is given.
  if (!modifiers || !before.endsWith(modifiers)) return null
  return { start: before.length - modifiers.length, end: before.length }
}

/** "Paris", "GitHub", "iPhone". */
export const isProper = (token: string): boolean => /^\p{Ll}?\p{Lu}/u.test(token)

/** Finds the runs of proper names in a text. */
export function properRuns(text: string): ProperRun[] {
  const runs: ProperRun[] = []
  // The run that the next proper word extends. It is the same object that was pushed to `runs`, so
  // growing its text updates the result; an ordinary word, a stop word or "I" ends it.
  let open: ProperRun | undefined
  for (const { 0: token, index } of text.matchAll(/\S+/g)) {
    const word = trimEndChars(token, '.,!?;:')
    if (!isProper(word) || OBJECT_STOP_RE.test(word) || /^I(?:['’]\w+)?$/.test(word)) open = undefined
    else if (open) open.text = text.slice(open.start, index + word.length)
    else {
      open = { start: index, text: word }
      runs.push(open)
    }
  }
  return runs
}

/**
 * Slicing inserts `by` literally, where `replace` would interpret a "$&".
 */
export const replaceSpan = (text: string, { start, end }: TextSpan, by: string): string =>
  text.slice(0, start) + by + text.slice(end)
