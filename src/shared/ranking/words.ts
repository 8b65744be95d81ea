import { normText } from '../util/norm-text.ts'

/** The lower-case words of a text. Queries and texts are split by this same rule. */
export const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** The words of a name, as they are said: "my-app" has two. Punctuation, width and letter case don't count. */
export const nameWords = (name = ''): string[] => normText(name).split(' ').filter(Boolean)

export function singularStem(word: string): string | undefined {
  if (word.length < 4 || !word.endsWith('s') || /(?:ss|us|is)$/.test(word)) return undefined
  if (word.length > 4 && word.endsWith('ies')) return `${word.slice(0, -3)}y`
  return word.slice(0, /(?:ss|x|ch|sh)es$/.test(word) ? -2 : -1)
}

/** A longer word may be part of another, as in German. A short one would be so by chance, as "pin" in "shopping". */
export const SHORT_WORD = /^[\p{Script=Latin}\p{N}]{1,3}$/u

/** Whether a text holds all words of a search, or the singular of one as a whole word. */
export function holdsWords(text: string, words: readonly string[]): boolean {
  const known = normText(text)
  const whole = known.split(' ')
  const holds = (word: string) =>
    SHORT_WORD.test(word) ? whole.some((each) => each.startsWith(word)) : known.includes(word)
  return words.map(normText).every((word) => holds(word) || whole.includes(singularStem(word) ?? word))
}

/** Returns a test for the words that begin with the term or are its singular. */
export function matcherOf(term: string): (word: string) => boolean {
  const stem = singularStem(term)
  return (word) => word.startsWith(term) || word === stem
}
