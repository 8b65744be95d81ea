import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { type MemoryItem, TASK_KINDS } from '../../../../shared/memory/item.ts'
import { keywordsOf, namesIn, rootOf, rootsOf } from '../../../../shared/memory/keywords.ts'
import { learnedFact } from '../../../../shared/memory/learned.ts'
import { isStyleItem } from '../../../../shared/memory/style-item.ts'
import { alwaysHolding, alwaysHolds } from './always-holds.ts'

const LEARNED_MARK = ' (learned while working)'
const PROJECT_MARK_RE = / \(only for the project “([^”]+)”\)$/

/** The fact in a row's text. */
export const factOfRow = ({ text }: Pick<MemoryRow, 'text'>): string =>
  text.replace(PROJECT_MARK_RE, '').replace(LEARNED_MARK, '')

/** The one project for which a row's fact holds. */
export const projectOfRow = ({ text }: Pick<MemoryRow, 'text'>): string | undefined =>
  PROJECT_MARK_RE.exec(text)?.[1]

const isTask = ({ kind }: MemoryItem) => TASK_KINDS.includes(kind)

/** Without its project, "we deploy on Fridays" would hold for every project. */
function rowOf(item: MemoryItem): MemoryRow {
  const { project } = item.entities
  const learned = learnedFact(item) ? LEARNED_MARK : ''
  const scope = project && !isTask(item) ? ` (only for the project “${project}”)` : ''
  return { id: item.id, text: item.text + learned + scope }
}

function tierOf(item: MemoryItem, hits: number, isAboutNamed: boolean): number {
  if (alwaysHolds(item)) return hits > 0 ? -1 : 0.5
  if (hits === 0 && isAboutNamed && !isTask(item)) return 0.75
  return (hits > 0 ? 0 : 2) + (isTask(item) ? 1 : 0)
}

/**
 * The planner's rows: what shares a word with the query comes first, and statements before records of asks. For "my
 * wife", the fact that she is Julia also brings what is known about Julia.
 */
export function memoryRows(
  records: readonly { item: MemoryItem }[],
  query: string,
  limit: number,
): MemoryRow[] {
  const words = [...new Set(keywordsOf(query).map(rootOf))]
  const rows = records.map(({ item }) => {
    const own = rootsOf(`${item.text} ${item.entities.project ?? ''}`)
    return { item, own, hits: words.filter((word) => own.has(word)).length }
  })
  const named = new Set(
    rows.flatMap(({ item, hits }) => (hits > 0 && !isTask(item) ? namesIn(item.text).map(rootOf) : [])),
  )
  return rows
    .map((row) => {
      const isAboutNamed = [...row.own].some((word) => named.has(word))
      return { ...row, tier: tierOf(row.item, row.hits, isAboutNamed) }
    })
    .sort((a, b) => a.tier - b.tier || b.hits - a.hits)
    .slice(0, limit)
    .map(({ item }) => rowOf(item))
}

/**
 * The planner's rows without what always holds, which has a place of its own and takes none from the others. The answer
 * style comes with the ask, because the page knows which one is in force.
 */
export function situationMemory(all: readonly { item: MemoryItem }[], query: string, limit: number) {
  const records = all.filter(({ item }) => !isStyleItem(item))
  const holding = new Set(alwaysHolding(records.map(({ item }) => item)))
  return {
    always: [...holding].map((item) => rowOf(item).text),
    rows: memoryRows(
      records.filter(({ item }) => !holding.has(item)),
      query,
      limit,
    ),
  }
}
