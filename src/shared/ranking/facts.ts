import { isWorldId } from '../loop/plan/ids.ts'
import { trimmedText } from '../util/cut-text.ts'
import { matcherOf, wordsOf } from './words.ts'

const ATTRS_MAX = 24
const ATTR_LENGTH_MAX = 400
const PHRASE_MAX = 60
const PRIOR_ASKS = 3

export interface RankedFact {
  id: string
  kind: string
  attrs: Record<string, string>
  source: string
  observed_at: number
}

export const normPhrase = (text: string): string => wordsOf(text).join(' ')

/** How many of the query's words the fact contains. A query without words matches every fact. */
export function lexicalMatch(query: string, { id, kind, attrs }: RankedFact): number {
  const terms = wordsOf(query)
  const words = wordsOf([id, kind, ...Object.values(attrs)].join(' '))
  return terms.length === 0 ? 1 : terms.filter((term) => words.some(matcherOf(term))).length
}

function spokenNames({ id, attrs }: RankedFact): string[] {
  const names = [
    attrs.name,
    attrs.title,
    ...(attrs.aliases?.split(/,|\p{Cc}/u) ?? []),
    id.split(/[:/]/).at(-1),
  ]
  return names.flatMap((name) => name?.trim() || [])
}

/** Each of the fact's names, whole and as its longer words. */
export function spokenForms(fact: RankedFact): { name: string; form: string }[] {
  if (['self', 'default', 'person'].includes(fact.kind) || fact.attrs.signed_out) return []
  return spokenNames(fact).flatMap((name) =>
    [...new Set([name, ...(name.match(/[\p{L}\p{N}]{4,}/gu) ?? [])])].map((form) => ({ name, form })),
  )
}

/** The words of a query, followed by its pairs of adjacent words. */
export function heardSpans(query: string): string[] {
  const words: string[] = query.match(/[a-z\d](?:\S*[a-z\d])?/gi) ?? []
  return [...words, ...words.slice(1).map((word, index) => `${words[index]} ${word}`)]
}

/** The words of the query that sound most like one of the fact's names. */
export function nearMatch(
  query: string,
  fact: RankedFact,
  nearScore: (heard: string, form: string) => number,
): { score: number; heard: string; name: string } | null {
  const spans = heardSpans(query)
  let best = { score: 0, heard: '', name: '' }
  for (const { name, form } of spokenForms(fact)) {
    for (const heard of spans) {
      const score = nearScore(heard, form)
      if (score > best.score) best = { score, heard, name }
    }
  }
  return best.score > 0 ? { ...best, score: Math.round(best.score * 1000) / 1000 } : null
}

export function cleanAttrs(attrs: Record<string, unknown>): Record<string, string> {
  const entries = Object.entries(attrs).map(([key, value]) => [
    key,
    trimmedText(String(value ?? ''), ATTR_LENGTH_MAX),
  ])
  return Object.fromEntries(entries.filter(([, text]) => text).slice(0, ATTRS_MAX))
}

/** One row for each id: the newer row's fields, over the attributes and sources of both. */
export function mergeById<Fact extends RankedFact>(facts: readonly Fact[]): Fact[] {
  const merged = new Map<string, Fact>()
  for (const fact of facts.toSorted((a, b) => a.observed_at - b.observed_at)) {
    const earlier = merged.get(fact.id) ?? fact
    const source = earlier.source === fact.source ? fact.source : `${earlier.source}+${fact.source}`
    merged.set(fact.id, { ...fact, attrs: { ...earlier.attrs, ...fact.attrs }, source })
  }
  return [...merged.values()]
}

/** The names that the user said in an earlier ask and that the planner has now tied to a known fact. */
export function aliasesToLearn(
  said: string,
  prior: readonly string[],
  referents: readonly { phrase: string; id: string; from: string; confidence: string }[],
  known: (id: string) => boolean,
): { phrase: string; id: string }[] {
  const says = (ask: string, phrase: string) => ` ${normPhrase(ask)} `.includes(` ${phrase} `)
  const aliases = referents
    .filter(
      ({ id, from, confidence }) => from === 'thread' && confidence === 'sure' && isWorldId(id) && known(id),
    )
    .map(({ phrase, id }) => ({ phrase: normPhrase(phrase), id }))
    .filter(({ phrase }) => phrase.length <= PHRASE_MAX && /\p{L}/u.test(phrase) && !says(said, phrase))
    .filter(({ phrase }) => prior.slice(-PRIOR_ASKS).some((ask) => says(ask, phrase)))
  return [...new Map(aliases.map((alias) => [`${alias.id} ${alias.phrase}`, alias])).values()]
}
