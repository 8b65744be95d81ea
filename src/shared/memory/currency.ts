import { phrase } from '../util/phrase-pattern.ts'
import { isCurrent, type MemoryDraft, type MemoryItem } from './item.ts'
import { scopeOf } from './project.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
export const OBSERVATION_HORIZON_MS = 12 * HOUR_MS
const LIVE_STATE_HORIZON_MS = 6 * HOUR_MS

const PRESENT_STATE_RE = phrase`\b(?:currently|right now|at the moment|for now|today|tonight|tomorrow|yesterday|in progress|uncommitted|
  (?:is|are) (?:still )?(?:running|open|down|failing|passing|pending|playing|building|deploying))\b`

/** How long a new memory stays fresh. Null means for ever. */
export function currencyHorizonOf({ kind, text, source, pinned }: MemoryDraft): number | null {
  if (pinned || source === 'explicit') return null
  if (kind !== 'preference' && PRESENT_STATE_RE.test(text)) return LIVE_STATE_HORIZON_MS
  return source === 'observation' ? OBSERVATION_HORIZON_MS : null
}

/** Observations with one claim, in one project and on one machine, are readings of the same thing. */
const currencyScopeOf = ({ source, pinned, claimKey, entities, deviceId }: MemoryItem) =>
  source === 'observation' && claimKey && !pinned
    ? `${scopeOf(entities)}|${claimKey}|${deviceId ?? ''}`
    : null

/** Changes the items in place so that only the newest reading of a thing can go stale; older ones are history. */
export function applyCurrencyBaton(items: readonly MemoryItem[]): void {
  const groups = Map.groupBy(items, currencyScopeOf)
  groups.delete(null)
  for (const readings of groups.values()) {
    const newest = Math.max(...readings.map(({ createdAt }) => createdAt))
    for (const reading of readings) {
      if (reading.createdAt === newest) reading.staleAt ??= newest + OBSERVATION_HORIZON_MS
      else delete reading.staleAt
    }
  }
}

function keepScore(item: MemoryItem, now: number): number {
  const unusedDays = Math.max(0, now - item.lastUsedAt) / DAY_MS
  return (
    (item.pinned ? 100 : 0) +
    2 * item.salience +
    0.3 * Math.min(item.useCount, 10) +
    (item.kind === 'failure' || item.kind === 'fact' ? 0.5 : 0) +
    (item.source === 'explicit' ? 0.5 : 0) -
    (isCurrent(item, now) ? 0 : 1.5) -
    0.05 * unusedDays
  )
}

/**
 * When the store is over its cap, the first items of this order stay. Every finished ask adds a record, and what the
 * user had saved or pinned must not make room for one.
 */
export function bestToKeep(items: readonly MemoryItem[], now: number): MemoryItem[] {
  const isWanted = (item: MemoryItem) => (item.pinned || item.source === 'explicit') && isCurrent(item, now)
  return items.toSorted(
    (a, b) => Number(isWanted(b)) - Number(isWanted(a)) || keepScore(b, now) - keepScore(a, now),
  )
}
