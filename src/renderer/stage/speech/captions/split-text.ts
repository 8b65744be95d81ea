/**
 * Splits after sentence or clause punctuation, which stays with its part.
 */
export const sentencesOf = (text: string): string[] => text.split(/(?<=[.!?])\s+/)

export const clausesOf = (sentence: string): string[] => sentence.split(/(?<=[,;:])\s+/)
