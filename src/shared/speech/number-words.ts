import { toWords } from 'to-words/en-US'

const ONES =
  `zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen
  seventeen eighteen nineteen`.split(/\s+/)
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

export const NUMBER_WORD_VALUES: ReadonlyMap<string, number> = new Map([
  ...ONES.map((word, value) => [word, value] as const),
  ...TENS.map((word, at) => [word, (at + 2) * 10] as const),
  ['hundred', 100],
  ['thousand', 1000],
  ['million', 1_000_000],
])

/** "One hundred sixty eight" in lower case, for a whole number from zero up. */
export const integerWords = (n: number): string => toWords(n).toLowerCase()

/** Returns a number up to 999,999 in words, and any other as its digits. */
export const numberWords = (n: number): string =>
  n >= 0 && n <= 999_999 ? integerWords(Math.floor(n)) : String(n)

export const digitWords = (digits: string): string =>
  [...digits].map((digit) => ONES[Number(digit)]).join(' ')

/**
 * Returns the value of a run of number words, or null when they form no single number: "nineteen eighty four" is a
 * year, not a sum. A scale word at the start counts once, as in "hundred and five".
 */
export function valueOfNumberWords(words: readonly string[]): number | null {
  let total = 0
  let group = 0
  /** The next word of the group must be below this. */
  let room = 100
  let lastScale = Number.POSITIVE_INFINITY
  for (const [at, word] of words.entries()) {
    const value = NUMBER_WORD_VALUES.get(word)
    if (value === undefined) return null
    if (value === 0) return words.length === 1 ? 0 : null
    if (value < 100) {
      if (value >= room) return null
      group += value
      room = value >= 20 ? 10 : 0
      continue
    }
    const count = at === 0 ? 1 : group
    if (count === 0 || (value === 100 && count >= 100) || count * value >= lastScale) return null
    room = 100
    if (value === 100) group = count * 100
    else {
      total += count * value
      group = 0
      lastScale = value
    }
  }
  return words.length > 0 ? total + group : null
}
