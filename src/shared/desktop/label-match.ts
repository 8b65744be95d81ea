import { oneLine } from '../util/one-line.ts'

const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g
const ENDING = /(?<=.)(?:\.\.\.|:)$/
const NEGATION = /\b(?:don't|do not) $/
const SHORT_WORD = /^\p{Script=Latin}{1,4}$/u

/** Apps write "Don’t Save…" and mark the direction of names. A model writes "Don't Save..." without marks. */
export const comparableText = (text: string): string =>
  oneLine(text.normalize('NFKC').replace(DIRECTION_MARKS, ''))
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')

export const LABEL_EQUAL = 3

/** Rates a label: `LABEL_EQUAL` when it is the text, 2 when it begins with its words, 1 when it contains it, else 0. */
export function labelMatch(label: string, wanted: string): number {
  const [whole, part] = [
    comparableText(label).replace(ENDING, ''),
    comparableText(wanted).replace(ENDING, ''),
  ]
  if (!part || !whole.includes(part)) return 0
  if (whole === part) return LABEL_EQUAL
  if (whole.startsWith(part) && !/^[\p{L}\p{N}]/u.test(whole.slice(part.length))) return 2
  // "Don't Save" contains "Save", and "Bookmarks" contains "OK".
  if (NEGATION.test(whole.slice(0, whole.indexOf(part)))) return 0
  const startsWord = !SHORT_WORD.test(part) || new RegExp(`(?<!\\p{Script=Latin})${part}`, 'u').test(whole)
  return Number(startsWord)
}
