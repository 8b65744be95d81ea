import { phoneticKey } from '../../../../shared/asks/corrections/sound-alike.ts'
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

const onsetOf = (word: string) =>
  word.toLowerCase().replace(/^ph/, 'f').replace(/^c/, 'k').replace(/^g/, 'j')[0]

export function nameSoundsLike(heard: string, name: string): boolean {
  const [heardKey, nameKey] = [phoneticKey(heard), phoneticKey(name)]
  if (!heardKey || !nameKey || onsetOf(heard) !== onsetOf(name)) return false
  if (soundsAlike(heardKey, nameKey)) return true
  const stem = heardKey.replace(/S$/, '')
  const [a, b] = [normKey(heard), normKey(name)]
  const bound = Math.max(3, Math.min(a.length, b.length))
  return stem !== '' && stem === nameKey.replace(/S$/, '') && editDistance(a, b, bound) <= bound
}

/** Tells a misspelling of the name from another name that sounds like it, such as Joan and John. */
export function misheardSpellingOf(heard: string, name: string): boolean {
  const [a, b] = [normKey(heard), normKey(name)]
  if (a.length !== b.length) return a.length >= b.length + 2
  const [at, another] = differencesOf(a, b)
  return at !== undefined && another === undefined && !/[aeiouy]/.test(a[at]! + b[at]!)
}
