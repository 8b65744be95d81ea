/** "Notes", "Notes and Files", "Notes, Files and Mail" */
export function listWords(words: readonly string[], last: 'and' | 'or' = 'and'): string {
  return words.length < 2
    ? (words[0] ?? '')
    : `${words.slice(0, -1).join(', ')} ${last} ${words[words.length - 1]!}`
}

/** "1 app", "2 apps" */
export const countOf = (count: number, thing: string): string => `${count} ${thing}${count === 1 ? '' : 's'}`

export const capitalised = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1)

/** The words of a list that is written as one text. */
export const wordSet = (words: string): ReadonlySet<string> => new Set(words.trim().split(/\s+/))
