import { similarity } from '../../names/similarity.ts'
import { nameWords } from './words.ts'

export const INSTANT_FLOOR = 0.86
export const INSTANT_MARGIN = 0.1
export const TOLERANCE = 1e-6
const LENGTH_GAP_MAX = 2

/** The cheap tests come first, because every word of every tab title is compared. */
function wordScore(target: string, word: string): number {
  if (target === word) return 1
  return target[0] === word[0] && Math.abs(target.length - word.length) <= LENGTH_GAP_MAX
    ? similarity(target, word)
    : 0
}

/** How well the words name something, from 0 to 1. Every word must match, and naming part of a name costs at most a fifth. */
export function nameScore(targetWords: readonly string[], name: string): number {
  const words = nameWords(name)
  if (words.length === 0 || targetWords.length === 0) return 0
  const used = new Set<number>()
  let sum = 0
  for (let at = 0; at < targetWords.length; at++) {
    const [target, next] = [targetWords[at]!, targetWords[at + 1]]
    const joined = next ? words.findIndex((word, index) => !used.has(index) && word === target + next) : -1
    if (joined >= 0) {
      used.add(joined)
      sum += 2
      at++
      continue
    }
    let best = { score: 0, indexes: [] as number[] }
    for (const [index, word] of words.entries()) {
      if (used.has(index)) continue
      const isPair = index + 1 < words.length && !used.has(index + 1) && word + words[index + 1] === target
      const score = isPair ? 1 : wordScore(target, word)
      if (score > best.score) best = { score, indexes: isPair ? [index, index + 1] : [index] }
    }
    if (best.score === 0) return 0
    for (const index of best.indexes) used.add(index)
    sum += best.score
  }
  return (sum / targetWords.length) * (0.8 + 0.2 * Math.min(1, used.size / Math.min(words.length, 4)))
}

/** The best of the rows that reach the floor, unless the next one is close. */
export function clearWinner<Row extends { score: number }>(
  rows: readonly Row[],
  floor = INSTANT_FLOOR,
): Row | null {
  const [best, second] = rows
    .filter(({ score }) => score >= floor - TOLERANCE)
    .sort((a, b) => b.score - a.score)
  return best && (!second || best.score - second.score >= INSTANT_MARGIN - TOLERANCE) ? best : null
}
