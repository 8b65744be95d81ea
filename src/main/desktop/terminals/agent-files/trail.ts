import type { AgentActivity } from '../../../../shared/coding/live-work.ts'

const TRAIL_MAX = 24

export interface TrailEvent extends AgentActivity {
  toolUseId: string
}

/** Adds the newly read events to those of earlier reads, which may have left the part that is read. */
export function mergeTrail(known: readonly TrailEvent[], fresh: readonly TrailEvent[]): TrailEvent[] {
  const keyOf = ({ at, line }: TrailEvent) => `${at}|${line}`
  const read = new Set(fresh.map(keyOf))
  return [...known.filter((event) => !read.has(keyOf(event))), ...fresh]
    .sort((one, other) => one.at - other.at)
    .slice(-TRAIL_MAX)
}
