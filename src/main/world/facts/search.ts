import { rankScores } from '../../../shared/ranking/bm25.ts'
import { lexicalMatch, mergeById, nearMatch } from '../../../shared/ranking/facts.ts'
import { wordsOf } from '../../../shared/ranking/words.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { readableAliases } from './aliases.ts'
import { searchableText, type WorldFact } from './fact.ts'
import { weightOfUse } from './names.ts'

const LINE_MAX = 600
/** These words are in many facts, or tell when and not what. */
const UNTELLING = new Set(
  `a an and at been for from had have i in is it last link me my of on our page recent recently site that the these
  this those to today up visited was website were what where which with yesterday`.split(/\s+/),
)

/** The words of a query that can name something. `isName` is asked about the others, such as "website". */
export const tellingWords = (query: string, isName: (word: string) => boolean): string =>
  wordsOf(query)
    .filter((word) => !UNTELLING.has(word) || isName(word))
    .join(' ')

/** How much a heard text sounds like a name, from 0 to below 1. */
export type NearScore = (heard: string, form: string) => number

interface Match {
  fact: WorldFact
  score: number
  prefix?: string
}

function soundAlikes(facts: readonly WorldFact[], query: string, nearScore: NearScore): Match[] {
  return facts.flatMap((fact) => {
    const near = nearMatch(query, fact, nearScore)
    if (!near) return []
    const { heard, name, score } = near
    return { fact, score, prefix: `near "${heard}" (sounds like ${name}, score ${score}): ` }
  })
}

function lineOf({ fact, prefix = '' }: Match, now: number): string {
  const { id, kind, source, confidence, observed_at, attrs } = fact
  const minutes = Math.max(0, Math.round((now - observed_at) / 60_000))
  const details = Object.entries(attrs).map(([key, value]) => `${key}=${readableAliases(value)}`)
  const line = `${prefix}${id} (${kind}; ${source}; ${confidence}; ${minutes} min old): ${details.join(', ')}`
  return oneLine(line, LINE_MAX)
}

/**
 * One line for each of the best facts; without words, for those of most use. Names that only sound like the query count
 * when no word matches.
 */
export function searchFacts(
  all: readonly WorldFact[],
  query: string,
  { now, limit, nearScore }: { now: number; limit: number; nearScore: NearScore },
): string[] {
  const facts = mergeById(all)
  const byWords = facts
    .map((fact) => ({ fact, score: lexicalMatch(query, fact) }))
    .filter(({ score }) => score)
  const matches = byWords.length > 0 ? byWords : soundAlikes(facts, query, nearScore)
  const bm25 = rankScores(query, matches, ({ fact }) => searchableText(fact))
  return matches
    .map((match, at) => ({ ...match, tieBreak: bm25[at]!, use: weightOfUse(match.fact, now) }))
    .sort(
      (a, b) =>
        b.score - a.score || b.tieBreak - a.tieBreak || b.use - a.use || a.fact.id.localeCompare(b.fact.id),
    )
    .slice(0, limit)
    .map((match) => lineOf(match, now))
}
