import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { type MemoryItem, TASK_KINDS } from '../../../../shared/memory/item.ts'
import { keywordsOf, namesIn, rootOf, rootsOf } from '../../../../shared/memory/keywords.ts'
import { learnedFact } from '../../../../shared/memory/learned.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const LEARNED_MARK = ' (learned while working)'
const PROJECT_MARK_RE = / \(only for the project “[^”]+”\)$/

/** The fact in a row's text. */
export const factOfRow = ({ text }: MemoryRow): string =>
  text.replace(PROJECT_MARK_RE, '').replace(LEARNED_MARK, '')

const isTask = ({ kind }: MemoryItem) => TASK_KINDS.includes(kind)

/** Without its project, "we deploy on Fridays" would hold for every project. */
function rowOf(item: MemoryItem): MemoryRow {
  const { project } = item.entities
  const learned = learnedFact(item) ? LEARNED_MARK : ''
  const scope = project && !isTask(item) ? ` (only for the project “${project}”)` : ''
  return { id: item.id, text: item.text + learned + scope }
}

/** An ask for a cake does not say "allergic", but its answer depends on that. */
const DIET_RE = phrase`\b(?:allerg\w+|intoleran\w+|vegan|vegetarian|pescatarian|c?oeliac|celiac|diabetic|pregnant|halal|kosher|keto|
  (?:[\w-]+-free )?diet|(?:can't|cannot|can not|must not|doesn't|don't) (?:eat|drink)|
  (?:(?:can't|cannot|can not|must not) have|avoids?|hates?|dislikes?) (?:\w+ ){0,3}(?:\w*nuts?|gluten|wheat|soya?|sesame|milk|dairy|
  lactose|cheese|eggs?|fish|seafood|shellfish|meat|pork|beef|sugar|alcohol|caffeine|coffee))\b`
const LENGTH = phrase`(?:short|brief|concise|long|detailed|plain|simple|formal|casual)\w*`
const ANSWERS = phrase`(?:answers?|repl(?:y|ies)|explanations?|language|words)`
/** How the user wants to be called and answered holds for every ask. */
const MANNER_RE = phrase`\b(?:be called|call me (?!(?:back|on|at|when|if|later|today|tomorrow)\b)|
  goes by (?!(?:the|bus|car|train|bike|foot|boat)\b)|nickname|(?:my|user's) name)\b|
  \b${LENGTH}\b.*\b${ANSWERS}\b|\b${ANSWERS}\b.*\b${LENGTH}\b|
  \b(?:${ANSWERS}|respond|speak|talk)\b.*\bin \w+(?:an|ch|ese|ic|ish)\b|
  \b(?:metric|imperial|celsius|fahrenheit|emojis?|bullet points|british spelling|american spelling)\b`

function tierOf(item: MemoryItem, hits: number, isAboutNamed: boolean): number {
  if ((item.pinned || DIET_RE.test(item.text) || MANNER_RE.test(item.text)) && !isTask(item))
    return hits > 0 ? -1 : 0.5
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
