/*
 * Scores texts against a query with BM25 and builds two things on that: a ranked list of the
 * matching items, and a filter that keeps the matching lines of a block. Both rely on `rankScores`
 * returning scores by position, because they pair a score with its item by index.
 */
import { cutCharsSafe } from '../util/cut-text.ts'
import { matcherOf, wordsOf } from './words.ts'

const PARTIAL_MATCH_WEIGHT = 0.7

function termFrequency(words: readonly string[], term: string, matches: (word: string) => boolean): number {
  const matching = words.filter(matches)
  // Exact matches count alone where there are some; otherwise each prefix or singular match counts
  // 0.7. For "doc", the words "doc docs" give 1 and "docs docs" give 1.4.
  return matching.filter((word) => word === term).length || PARTIAL_MATCH_WEIGHT * matching.length
}

/** One BM25 score for each item, in the items' order; 0 for an item that does not match. */
export function rankScores<Item>(
  query: string,
  items: readonly Item[],
  textOf: (item: Item) => string,
  { k1 = 1.2, b = 0.75 } = {},
): number[] {
  const documents = items.map((item) => wordsOf(textOf(item)))
  const averageLength = Math.max(1, documents.flat().length / Math.max(1, documents.length))
  const scores = documents.map(() => 0)
  for (const term of new Set(wordsOf(query))) {
    const matches = matcherOf(term)
    const frequencies = documents.map((words) => termFrequency(words, term, matches))
    const holding = frequencies.filter(Boolean).length
    // The added 1 keeps this above zero even for a term that each document holds: 2 of 2 gives
    // ln(1 + 0.5 / 2.5), about 0.18. Without it the logarithm would be negative there, and the
    // filters on positive scores would drop real matches.
    const idf = Math.log(1 + (documents.length - holding + 0.5) / (holding + 0.5))
    for (const [index, tf] of frequencies.entries()) {
      const lengthNorm = 1 - b + (b * documents[index]!.length) / averageLength
      if (tf > 0) scores[index]! += (idf * tf * (k1 + 1)) / (tf + k1 * lengthNorm)
    }
  }
  return scores
}

/** The matching items, best first. Equal scores keep the items' order. */
export function bm25Rank<Item>(
  query: string,
  items: readonly Item[],
  textOf: (item: Item) => string,
  options?: { k1?: number; b?: number },
): { item: Item; score: number }[] {
  return rankScores(query, items, textOf, options)
    .map((score, index) => ({ item: items[index]!, score }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
}

export function compactMatchedLines(
  query: string,
  block: string | undefined,
  limit: number,
): string | undefined {
  const lines = (block ?? '').split('\n').map((line) => line.trim())
  const scores = rankScores(query, lines, (line) => line)
  return cutCharsSafe(lines.filter((_, index) => scores[index]! > 0).join('\n'), limit) || undefined
}
