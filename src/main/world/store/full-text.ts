import type { DatabaseSync } from 'node:sqlite'
import { singularStem, wordsOf } from '../../../shared/ranking/words.ts'

const WORDS_MAX = 12
/** Ranking takes time for every matching row, and a word that this many facts have tells little. */
const COMMON_FROM_ROWS = 1000

/** One expression for each word. A word has only letters and digits, so it cannot end its quotes. */
function termsOf(query: string): string[] {
  return [...new Set(wordsOf(query))].slice(0, WORDS_MAX).map((word) => {
    const stem = singularStem(word)
    return stem ? `"${word}"* OR "${stem}"` : `"${word}"*`
  })
}

/** The FTS5 query for any of the words; empty when there is none. */
export const ftsQuery = (query: string): string => termsOf(query).join(' OR ')

/** Returns a search for the row numbers of the facts that best match a query. */
export function createFactIndexSearch(db: DatabaseSync) {
  const matching = 'SELECT rowid FROM facts_fts WHERE facts_fts MATCH ?'
  const count = db.prepare(`SELECT count(*) AS rows FROM (${matching} LIMIT ${COMMON_FROM_ROWS})`)
  const unranked = db.prepare(`${matching} LIMIT ?`)
  const ranked = db.prepare(`${matching} ORDER BY rank LIMIT ?`)

  return (query: string, limit: number): number[] => {
    const terms = termsOf(query)
    const rare = terms.filter((term) => count.get(term)!.rows !== COMMON_FROM_ROWS)
    const hits = rare.length > 0 ? ranked.all(rare.join(' OR '), limit) : []
    if (rare.length < terms.length) {
      hits.unshift(...unranked.all(terms.map((term) => `(${term})`).join(' AND '), limit))
      if (hits.length === 0) hits.push(...unranked.all(terms.join(' OR '), limit))
    }
    return [...new Set(hits.map(({ rowid }) => Number(rowid)))].slice(0, limit)
  }
}
