import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { type MemoryItem, TASK_KINDS } from '../../../../shared/memory/item.ts'
import { keywordsOf, rootOf, tokenizeForScore } from '../../../../shared/memory/keywords.ts'
import { learnedFact } from '../../../../shared/memory/learned.ts'

const LEARNED_MARK = '(learned while working; the user did not state it)'

/** An ask for a cake does not say "allergic", but its answer depends on that. */
const DIET_RE = /\b(?:allerg\w+|intoleran\w+|vegan|vegetarian|c?oeliac|celiac|diabetic|halal|kosher)\b/i

function tierOf({ kind, pinned, text }: MemoryItem, hits: number): number {
  const isTask = TASK_KINDS.includes(kind)
  if ((pinned || DIET_RE.test(text)) && !isTask) return hits > 0 ? -1 : 0.5
  return (hits > 0 ? 0 : 2) + (isTask ? 1 : 0)
}

/** The planner's rows: what shares a word with the query comes first, and statements before records of asks. */
export function memoryRows(
  records: readonly { item: MemoryItem }[],
  query: string,
  limit: number,
): MemoryRow[] {
  const words = [...new Set(keywordsOf(query).map(rootOf))]
  return records
    .map(({ item }) => {
      const own = new Set([...tokenizeForScore(item.text)].map(rootOf))
      const hits = words.filter((word) => own.has(word)).length
      return { item, hits, tier: tierOf(item, hits) }
    })
    .sort((a, b) => a.tier - b.tier || b.hits - a.hits)
    .slice(0, limit)
    .map(({ item }) => ({
      id: item.id,
      text: learnedFact(item) ? `${item.text} ${LEARNED_MARK}` : item.text,
    }))
}
