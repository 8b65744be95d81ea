import { normKey } from '../words.ts'

/** Letters of a phonetic key that a recogniser confuses. "0" is "th" and "X" is "sh". */
const CONSONANT_CLASS = ['PF', 'T0K', 'SXJ', 'MN', 'LR']

const differencesOf = (a: string, b: string) => [...a].flatMap((letter, at) => (letter === b[at] ? [] : at))

/** A swap of two adjacent letters counts as one edit. Lengths too far apart give `bound + 1`. */
export function editDistance(first: string, second: string, bound = 2): number {
  const [a, b] = [first.toLowerCase(), second.toLowerCase()]
  if (Math.abs(a.length - b.length) > bound) return bound + 1
  const rows = [Array.from({ length: b.length + 1 }, (_, column) => column)]
  for (let i = 1; i <= a.length; i++) {
    const [above, row] = [rows[i - 1]!, [i]]
    for (let j = 1; j <= b.length; j++) {
      const isSwap = i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]
      const edits = Math.min(above[j]! + 1, row[j - 1]! + 1, above[j - 1]! + Number(a[i - 1] !== b[j - 1]))
      row.push(isSwap ? Math.min(edits, rows[i - 2]![j - 2]! + 1) : edits)
    }
    rows.push(row)
  }
  return rows[a.length]![b.length]!
}

/** Compares two phonetic keys. */
export function soundsAlike(a: string, b: string): boolean {
  if (a === b) return true
  const [at, another] = differencesOf(a, b)
  if (a.length !== b.length || !at || another !== undefined) return false
  return CONSONANT_CLASS.some((letters) => letters.includes(a[at]!) && letters.includes(b[at]!))
}

/** Equal for the spellings of one name: Carl and Karl, Phillip and Philip, Sara and Sarah, Pria and Priya. */
const spellingKey = (name: string) =>
  normKey(name)
    .replaceAll('ph', 'f')
    .replace(/ck|k/g, 'c')
    .replace(/^mac/, 'mc')
    .replace(/([^aeiou])\1/g, '$1')
    // Myra and Mira differ in sound, unlike Lydia and Lidia.
    .replace(/iy|(?<![aeo])y(?![^aeiou][aeou])/g, 'i')
    // Rich and Rick differ too, unlike Zach and Zack.
    .replace(/(?<=[aeiou]|ac)h$/, '')

/** Names that only sound alike, such as Joan and John or Danielle and Daniel, are other people's. */
export const isSpellingOf = (heard: string, name: string): boolean => spellingKey(heard) === spellingKey(name)

/** Kristina and Kristine, or McMullen and McMillan, are different people. */
export const hasVowelsOf = (heard: string, name: string): boolean => {
  const [a, b] = [heard, name].map((each) => spellingKey(each).replace(/[^aeiouy]/g, ''))
  return a === b
}
