import { distance } from 'fastest-levenshtein'

export type RankMode = 'search' | 'ask'

/** The least length of a word and the most letters that an ending adds to it: "crop" and "cropped", "regress" and "regression". */
const INFLECTIONS = [
  [4, 2],
  [6, 4],
] as const
const SEARCH_PREFIX_MIN = 3
const NEAR_MIN = 5

/** The edit distance of two texts, or `bound` + 1 when it is larger. */
export function editDistance(one: string, other: string, bound: number): number {
  if (Math.abs(one.length - other.length) > bound) return bound + 1
  return Math.min(distance(one, other), bound + 1)
}

/** Whether two words are close enough for a misspelling to be worth measuring. */
export const nearSpelling = (one: string, other: string): boolean =>
  one.length >= NEAR_MIN && one[0] === other[0] && Math.abs(one.length - other.length) <= 2

/** How well a query term fits a term of a row, from 0 to 1. */
export function wordMatch(term: string, rowTerm: string, mode: RankMode): number {
  if (term === rowTerm) return 1
  if (term[0] !== rowTerm[0]) return 0
  const [short, long] = term.length < rowTerm.length ? [term, rowTerm] : [rowTerm, term]
  const ending = long.length - short.length
  if (INFLECTIONS.some(([least, most]) => short.length >= least && ending <= most) && long.startsWith(short))
    return 0.8
  if (mode === 'search' && term.length >= SEARCH_PREFIX_MIN && rowTerm.startsWith(term)) return 0.6
  return nearSpelling(term, rowTerm) && editDistance(term, rowTerm, 1) === 1 ? 0.5 : 0
}
