/** The lower-case words of a text. Queries and texts are split by this same rule. */
export const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

export function singularStem(word: string): string | undefined {
  if (word.length < 4 || !word.endsWith('s') || /(?:ss|us|is)$/.test(word)) return undefined
  if (word.length > 4 && word.endsWith('ies')) return `${word.slice(0, -3)}y`
  return word.slice(0, /(?:ss|x|ch|sh)es$/.test(word) ? -2 : -1)
}

/** Returns a test for the words that begin with the term or are its singular. */
export function matcherOf(term: string): (word: string) => boolean {
  const stem = singularStem(term)
  return (word) => word.startsWith(term) || word === stem
}
