/**
 * Reduces text to comparable stems and finds words that mean or nearly spell the same. Query and
 * row text both go through `narrowTokens`, and synonyms are stemmed by the same rule, so lookups
 * agree.
 */
export const STOP = new Set(
  'a an and are as at be by can for from in into is it me my of on or please that the then this to with you'.split(
    ' ',
  ),
)

const SYNONYMS = [
  'delete remove trash discard',
  'new create add compose',
  'search find filter',
  'settings preferences options',
  'send submit post',
  'close dismiss cancel',
  'edit change rename',
  'reply answer respond',
  'reload refresh',
  'address url location',
]

/**
 * Removes one ending at most: "settings" becomes "setting", but "setting" becomes "sett".
 */
export function stem(word: string): string {
  if (word.length > 5 && word.endsWith('ing')) return word.slice(0, -3)
  if (word.length > 4 && /(?:ed|(?<!s)es)$/.test(word)) return word.slice(0, -2)
  return word.length > 3 && /(?<!s)s$/.test(word) ? word.slice(0, -1) : word
}

/**
 * A stem placed in two groups would keep only the later group's synonyms.
 */
export const SYNONYM_STEMS: ReadonlyMap<string, string[]> = new Map(
  SYNONYMS.map((words) => words.split(' ').map(stem)).flatMap((stems) =>
    stems.map((one) => [one, stems.filter((other) => other !== one)] as const),
  ),
)

/** The distinct stems of a text. Words in camel case are split, because unlabelled rows have only an id. */
export function narrowTokens(text: string): Set<string> {
  // Splitting precedes lowercasing, which would hide the boundary in "saveButton".
  const words = text
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
  return new Set(words?.filter((word) => !STOP.has(word)).map(stem))
}

/** Equal, or one edit apart and at least five characters long. */
export function nearlyEqual(a: string, b: string): boolean {
  if (a === b) return true
  const [short, long] = a.length <= b.length ? [a, b] : [b, a]
  const extra = long.length - short.length
  if (short.length < 5 || extra > 1) return false
  let same = 0
  while (same < short.length && short[same] === long[same]) same++
  // Skips the differing character in both words, or only in the longer one: "setting" and
  // "settling" part after "sett" and both leave "ing".
  return short.slice(same + 1 - extra) === long.slice(same + 1)
}
