import { PAGE_KEYS } from '../../../../shared/kept/page-keys.ts'
import { looksSecret } from '../../../../shared/memory/looks-secret.ts'
import { parseJson } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { cleanVocabularyTerm } from '../../../../shared/voice/vocabulary-term.ts'
import { mineEntities } from './mine-entities.ts'

const TERMS_KEPT = 200
const HALF_LIFE_MS = 30 * 24 * 3_600_000
const FORGOTTEN_BELOW = 0.1
/** A spoken term may be a mishearing, so it counts only once it has recurred. A typed one counts at once. */
const RANKED_FROM = 1.5
const WEIGHT = { spoken: 1, typed: 2, corrected: 5 }

interface SaidTerm {
  term: string
  weight: number
  at: number
}

export type SaidTerms = ReturnType<typeof createSaidTerms>

/** The names that each account says or types, with weights that fade over time. */
export function createSaidTerms(storage: Pick<Storage, 'getItem' | 'setItem'>) {
  const keyOf = (account: string) => `${PAGE_KEYS.saidTerms.at}.${account}`

  /** With their current weights, the highest first. */
  function read(account: string): SaidTerm[] {
    const now = Date.now()
    return objectsOf(parseJson(storage.getItem(keyOf(account)) ?? ''))
      .map(({ term, weight, at }) => ({
        term: String(term),
        weight: Number(weight) / 2 ** (Math.max(0, now - Number(at)) / HALF_LIFE_MS),
        at: now,
      }))
      .filter(({ weight }) => weight >= FORGOTTEN_BELOW)
      .sort((a, b) => b.weight - a.weight)
  }

  /** Returns false when nothing was stored. */
  function add(account: string, terms: string[], weight: number, dropped = ''): boolean {
    if (terms.length === 0) return false
    const byKey = new Map(read(account).map((said) => [said.term.toLowerCase(), said]))
    byKey.delete(dropped.toLowerCase())
    for (const term of terms) {
      const key = term.toLowerCase()
      byKey.set(key, { term, weight: weight + (byKey.get(key)?.weight ?? 0), at: Date.now() })
    }
    const kept = [...byKey.values()].sort((a, b) => b.weight - a.weight).slice(0, TERMS_KEPT)
    try {
      storage.setItem(keyOf(account), JSON.stringify(kept))
      return true
    } catch {
      // The page's storage is full.
      return false
    }
  }

  return {
    noteSaidText: (text: string, route: string | undefined, account: string): boolean =>
      !looksSecret(text) &&
      add(account, mineEntities([text]), route === 'typed' ? WEIGHT.typed : WEIGHT.spoken),

    noteCorrectedTerm: (heard: string, meant: string, account: string): boolean =>
      add(account, [cleanVocabularyTerm(meant)].filter(Boolean), WEIGHT.corrected, heard),

    saidTermsRanked: (account: string): string[] =>
      read(account).flatMap(({ term, weight }) => (weight >= RANKED_FROM ? term : [])),

    forgetSaidTerms: (account: string): void => storage.setItem(keyOf(account), '[]'),
  }
}
