const SHARED_WORDS = 0.7
const FILLERS = new Set(
  'a an the and or but of to in on at for from with by as is are be it its this that these those i me my you your we our please can could would will just now then so do does not all any some'.split(
    ' ',
  ),
)

const goalWords = (goal: string): string[] =>
  (goal.match(/[\p{L}\p{N}]+(?:['’._-][\p{L}\p{N}]+)*/gu) ?? []).filter((word) => !FILLERS.has(word))

/** "Fix issue 12" does not go on from "fix issue 1". */
const goesOn = (long: string, short: string): boolean =>
  long.startsWith(short) && !/^[\p{L}\p{N}]/u.test(long.slice(short.length))

const numbersIn = (words: readonly string[]): string => words.filter((word) => /\d/.test(word)).join(' ')

/** Whether two goals ask for the same work, as when an ask is repeated in other words. */
export function sameBackgroundGoal(first: string, second: string): boolean {
  const [a, b] = [first.trim().toLowerCase(), second.trim().toLowerCase()]
  if (!a || !b) return false
  if (goesOn(a, b) || goesOn(b, a)) return true
  const lists = [goalWords(a), goalWords(b)]
  // "Compare laptops under 1000" and "under 2000" are two.
  if (numbersIn(lists[0]!) !== numbersIn(lists[1]!)) return false
  const [short, long] = lists[1]!.length < lists[0]!.length ? [lists[1]!, lists[0]!] : [lists[0]!, lists[1]!]
  if (short.length === 0) return false
  const others = new Set(long)
  const found = short.filter((word) => others.has(word)).length
  return found >= Math.min(2, short.length) && found >= SHARED_WORDS * short.length
}
