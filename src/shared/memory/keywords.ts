import { trimChars } from '../util/trim-chars.ts'

export const KEYWORDS_MAX = 32

/** Negations are not listed, so that "I do not use npm" does not start with a choice verb. */
const STOP = new Set(
  `a about all also always am an and any are as at be been but by can could did do does for from had has have he her
  him his how i if in into is it its just ll me mine my now of on or our please re she should so some than that the
  their them then there these they this those to us user usually ve was we were what when where which who why will
  with would you your`.split(/\s+/),
)

const WORD_RE = /[\p{L}\p{M}\p{N}._/-]+/gu
const EDGE_CHARS = '._/-'

/** The words of a text that matching uses: in lower case, without stop words and without a plural "s". */
export function tokenizeForScore(text: string): Set<string> {
  const tokens = new Set<string>()
  for (const run of text.toLowerCase().match(WORD_RE) ?? []) {
    if (STOP.has(run)) continue
    const word = trimChars(run, EDGE_CHARS)
    if (word.length < 2 || STOP.has(word)) continue
    tokens.add(word.length > 3 && word.endsWith('s') && !word.endsWith('ss') ? word.slice(0, -1) : word)
  }
  return tokens
}

/**
 * "Allergies", "allergy" and "allergic" have one root, and so have "colour" and "color". Stored keywords are whole words,
 * so compare roots on both sides.
 */
export function rootOf(word: string): string {
  const stem = word.length >= 7 ? word.replace(/(?:ie|ic|y)$/, '') : word
  return stem.replace('our', 'or')
}

/** All of a text's words in the form in which they can be compared. */
export const rootsOf = (text: string): Set<string> => new Set([...tokenizeForScore(text)].map(rootOf))

export const keywordsOf = (text: string): string[] => [...tokenizeForScore(text)].slice(0, KEYWORDS_MAX)

const CALENDAR_RE =
  /^(?:(?:mon|tues|wednes|thurs|fri|satur|sun)day|january|february|march|april|may|june|july|august|(?:septem|octo|novem|decem)ber)$/

/** The names of people and things, in lower case. A first word is capitalised without being a name. */
export const namesIn = (text: string): string[] =>
  keywordsOf(text.match(/(?<=[^\s.!?:"“]\s+)\p{Lu}\p{Ll}+/gu)?.join(' ') ?? '').filter(
    (word) => !CALENDAR_RE.test(word),
  )
