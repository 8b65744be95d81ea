import type { ProjectProvenance } from '../../../../shared/ipc/registry.ts'

/** What the user said outranks what Jarn saw, and that what was only read from files. */
const RANKS: Record<ProjectProvenance['source'], number> = { user: 3, observation: 2, import: 1, static: 0 }

type Ranked = Pick<ProjectProvenance, 'source' | 'at'>

/** Whether a claim may replace a value. Between equal sources the later claim wins. */
export function incomingWins(current: Ranked | undefined, incoming: Ranked): boolean {
  if (!current) return true
  const rank = RANKS[incoming.source] - RANKS[current.source]
  return rank > 0 || (rank === 0 && incoming.at >= current.at)
}
