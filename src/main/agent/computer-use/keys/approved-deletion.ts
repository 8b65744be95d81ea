const wordsIn = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/\p{L}{3,}|\p{N}+/gu) ?? []

/** "Notes" and "note" are the same word. */
const isSameWord = (one: string, other: string) =>
  one === other || (one.length >= 4 && other.length >= 4 && (one.startsWith(other) || other.startsWith(one)))

/** Whether the question that the user approved names the item, as "delete the notes 1, 2 and 3" names "Note 2". */
export function isNamedIn(approved: string, item: string): boolean {
  const [said, words] = [wordsIn(approved), wordsIn(item)]
  const isSaid = (word: string) => said.some((each) => isSameWord(each, word))
  const numbers = words.filter((word) => /^\p{N}/u.test(word))
  const others = words.filter((word) => !numbers.includes(word))
  return words.length > 0 && numbers.every(isSaid) && (others.length === 0 || others.some(isSaid))
}
