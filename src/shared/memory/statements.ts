import { phrase } from '../util/phrase-pattern.ts'
import type { MemoryItem } from './item.ts'
import { keywordsOf } from './keywords.ts'

// The rules for saving and forgetting on the user's word, shared by the agent's memory tool and the page's commands.

const PREFERENCE_RE = phrase`^(?:i|my)\s+(?:now\s+)?(?:prefer|like|use|always|usually|favou?rite)\b`
const FORGET_FRAMING = new Set(
  keywordsOf('forget remove delete erase remember memory memories saved fact said told thing'),
)

export const statementKindOf = (text: string) => (PREFERENCE_RE.test(text) ? 'preference' : 'fact')

export const forgetTerms = (subject: string): string[] =>
  keywordsOf(subject).filter((word) => !FORGET_FRAMING.has(word))

/** The items that hold every term. With `partial`, those that hold the most, provided that is at least half. */
export function forgetCandidates(
  current: readonly MemoryItem[],
  terms: readonly string[],
  partial: boolean,
): MemoryItem[] {
  const hits = current.map(({ text }) => keywordsOf(text).filter((word) => terms.includes(word)).length)
  const best = hits.reduce((most, count) => Math.max(most, count), 0)
  const least = Math.max(1, partial ? Math.ceil(terms.length / 2) : terms.length)
  return best >= least ? current.filter((_, at) => hits[at] === best) : []
}
