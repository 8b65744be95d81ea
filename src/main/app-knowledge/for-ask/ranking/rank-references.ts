/*
 * Scores rows against a query and returns those that fit, best first. The query is normalized and
 * split into weighted terms once; each row then gets a tier from its whole keys and two scores
 * from its single words. The sort compares tiers first, so word scores only decide between rows of
 * equal tier and closeness. An ask skips the argument and near tiers and drops the rows that score
 * far below the best word match.
 */
import { normText } from '../../../../shared/util/norm-text.ts'
import type { Rankable } from './rankable.ts'
import { isWeakTerm, knowledgeTerms, tellingWords } from './terms.ts'
import { editDistance, nearSpelling, type RankMode, wordMatch } from './word-match.ts'

export interface RankOptions {
  /** "search" takes the query for the beginning of a command; "ask" for a sentence that may concern one. */
  mode?: RankMode
  /** Words that say nothing, such as the application's name. */
  drop?: ReadonlySet<string>
}

/**
 * `words` has to stay 0: `fits` and the final cut take a tier above 0 as a match on the whole key,
 * which needs no score.
 */
const TIER = { literal: 5, name: 4, withArguments: 3, near: 2, words: 0 } as const
const NAMED_BONUS = 0.3
const NAMED_MIN = 3
const NEAR_MAX = 2
const WEAK_FACTOR = 0.5
const NAME_WEIGHT = 3
const WORTH_SHARE = 0.4

interface RankedRow<Row> {
  row: Row
  tier: number
  closeness: number
  nameScore: number
  bodyScore: number
  isStrong: boolean
  nameLength: number
}

/** "line 0 0 10 10": numbers, single letters and the command's own arguments may follow its name. */
const isArgs = (rest: string, args: ReadonlySet<string>): boolean =>
  rest.split(' ').every((word) => word.length < 2 || /^\d/.test(word) || args.has(word))

/** How much a key differs from a query that begins or misspells it; infinite when it does neither. */
function closenessOf(query: string, keys: readonly string[]): number {
  const distances = keys.map((key) => {
    // A completion costs the letters still to type: for "pri", "print" is at 2 and "printf" at 3.
    if (key.startsWith(query)) return key.length - query.length
    const plain = key.replaceAll(' ', '')
    // A query with a space can still begin a key, but it is not measured as a misspelling.
    if (query.includes(' ') || !nearSpelling(query, plain)) return Number.POSITIVE_INFINITY
    const edits = editDistance(query, plain, NEAR_MAX)
    return edits > NEAR_MAX ? Number.POSITIVE_INFINITY : edits
  })
  // Without keys, `Math.min()` gives Infinity, which `tierOf` reads as no near match.
  return Math.min(...distances)
}

/** Returns the rows that fit the query, best first. */
export function rankReferences<Row>(
  rows: readonly Rankable<Row>[],
  query: string,
  { mode = 'search', drop }: RankOptions = {},
): Row[] {
  const normal = normText(query)
  if (!normal || rows.length === 0) return []
  const literal = query.trim().toLowerCase()
  const words = tellingWords(normal, drop)
  const terms = [...knowledgeTerms(query, drop)].map((term) => {
    const holding = rows.filter(({ nameTerms, bodyTerms }) => nameTerms.has(term) || bodyTerms.has(term))
    // The rarer a term is among the rows, the more it weighs in a body: of 4 rows, a term held by
    // one gets ln(1 + 5 / 1.5), about 1.47, and a term held by all four about 0.75.
    return {
      term,
      isWeak: isWeakTerm(term),
      weight: Math.log(1 + (rows.length + 1) / (holding.length + 0.5)),
    }
  })

  function tierOf({ literalKeys, keys, args }: Rankable<Row>): [tier: number, closeness: number] {
    if (literalKeys.includes(literal)) return [TIER.literal, 0]
    if (keys.includes(normal)) return [TIER.name, 0]
    if (mode === 'ask') return [TIER.words, 0]
    const takesRest = (key: string) =>
      normal.startsWith(`${key} `) && isArgs(normal.slice(key.length + 1), args)
    if (keys.some(takesRest)) return [TIER.withArguments, 0]
    const closeness = normal.length >= 2 ? closenessOf(normal, keys) : Number.POSITIVE_INFINITY
    return Number.isFinite(closeness) ? [TIER.near, closeness] : [TIER.words, 0]
  }

  function nameMatch(term: string, nameTerms: ReadonlySet<string>): number {
    if (nameTerms.has(term)) return 1
    let best = 0
    for (const own of nameTerms) best = Math.max(best, wordMatch(term, own, mode))
    return best
  }

  function ranked(each: Rankable<Row>): RankedRow<Row> {
    const [tier, closeness] = tierOf(each)
    let nameScore = 0
    let bodyScore = 0
    let isStrong = false
    for (const { term, isWeak, weight } of terms) {
      // A term counts for the name or for the body, not for both. Name matches may be inexact,
      // while the body needs the same stem.
      const match = nameMatch(term, each.nameTerms)
      if (match > 0) {
        nameScore += isWeak ? match * WEAK_FACTOR : match
        isStrong ||= !isWeak
      } else if (each.bodyTerms.has(term)) bodyScore += weight
    }
    // `words` holds single words, so this bonus goes to one-word keys that the query contains.
    if (each.keys.some((key) => key.length >= NAMED_MIN && words.has(key))) {
      nameScore += NAMED_BONUS
      isStrong = true
    }
    const nameLength = each.keys[0]?.length ?? 0
    return { row: each.row, tier, closeness, nameScore, bodyScore, isStrong, nameLength }
  }

  // In an ask, body words and weak name terms such as "open" don't make a row fit unless something
  // strong matches too.
  const fits = ({ tier, nameScore, bodyScore, isStrong }: RankedRow<Row>) =>
    tier > 0 || (nameScore + bodyScore > 0 && (mode === 'search' || isStrong))
  const found = rows
    .map(ranked)
    .filter(fits)
    .sort(
      (one, other) =>
        other.tier - one.tier ||
        one.closeness - other.closeness ||
        other.nameScore - one.nameScore ||
        other.bodyScore - one.bodyScore ||
        one.nameLength - other.nameLength,
    )
  if (mode === 'search') return found.map(({ row }) => row)

  const worthOf = ({ nameScore, bodyScore }: RankedRow<Row>) => NAME_WEIGHT * nameScore + bodyScore
  // Rows with a tier don't raise the bar for the others. With two full name matches the best worth
  // is 6 and the cut 2.4, so a row with one full match (3) stays and one with half a match (1.5)
  // goes.
  const best = Math.max(0, ...found.filter(({ tier }) => tier === 0).map(worthOf))
  return found.filter((each) => each.tier > 0 || worthOf(each) >= WORTH_SHARE * best).map(({ row }) => row)
}
