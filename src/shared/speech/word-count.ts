/** Splits a text at whitespace. Punctuation stays with its word. */
export const wordsOf = (text: string): string[] => text.match(/\S+/g) ?? []

export const wordCount = (text: string): number => wordsOf(text).length
