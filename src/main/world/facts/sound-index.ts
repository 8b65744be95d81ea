import { heardSpans, type RankedFact, spokenForms } from '../../../shared/ranking/facts.ts'
import { type LetterBag, letterBag, maySoundAlike } from '../../../shared/ranking/letter-bag.ts'
import type { NearScore } from './search.ts'

/** Each way to say the name of one of some facts, with the ids of the facts that have it. */
export type SoundIndex = { form: string; bag: LetterBag; ids: string[] }[]

export function soundIndexOf(facts: readonly RankedFact[]): SoundIndex {
  const rows = facts.flatMap((fact) => spokenForms(fact).map(({ form }) => ({ form, id: fact.id })))
  return [...Map.groupBy(rows, ({ form }) => form)].map(([form, own]) => ({
    form,
    bag: letterBag(form),
    ids: own.map(({ id }) => id),
  }))
}

/** The ids of the facts with a name that sounds like words of the query, the best first. An id can repeat. */
export function* idsSoundingLike(
  indexes: readonly SoundIndex[],
  query: string,
  nearScore: NearScore,
): Generator<string> {
  const found: { score: number; ids: string[] }[] = []
  for (const heard of new Set(heardSpans(query))) {
    const heardBag = letterBag(heard)
    for (const index of indexes)
      for (const { form, ids } of index.filter(({ bag }) => maySoundAlike(heardBag, bag))) {
        const score = nearScore(heard, form)
        if (score > 0) found.push({ score, ids })
      }
  }
  for (const { ids } of found.sort((a, b) => b.score - a.score)) yield* ids
}
