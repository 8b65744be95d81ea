import type { MemoryRow } from '../../../../shared/loop/situation.ts'
import { tokenizeForScore } from '../../../../shared/memory/keywords.ts'
import { isTrajectory } from '../../loop/fitting/cuts.ts'

/** The answer may depend on who asks: "what cake could I bake?" after "I'm allergic to nuts". */
const PERSONAL_RE = /\b(?:i|me|my|mine|we|our|should|recommend|suggest|ideas?|gifts?|presents?)\b/i
/** The other rows record earlier asks and how their work was done. */
const isFact = (row: MemoryRow) => !row.text.startsWith('Asked "') && !isTrajectory(row)

/** Whether what the user has told Jarn may bear on the answer. The fast lane does not see it. */
export function savedFactsMatter(said: string, memory: readonly MemoryRow[]): boolean {
  const facts = memory.filter(isFact)
  if (PERSONAL_RE.test(said)) return facts.length > 0
  const words = tokenizeForScore(said)
  return facts.some(({ text }) => [...tokenizeForScore(text)].some((word) => words.has(word)))
}
