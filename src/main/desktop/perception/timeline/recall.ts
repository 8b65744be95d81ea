import type { ScreenTimelineEntry } from '../../../../shared/desktop/screen-timeline.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'

const RECALL_MAX_ENTRIES = 20
const UNFILTERED_ENTRIES = 5
const MAX_WORDS = 8
/** A larger number is a time since the epoch, a smaller one a count of seconds. */
const EPOCH_MS_FROM = 1e11
const RELATIVE_TIME = /^(\d+(?:\.\d+)?)\s*(s|secs?|seconds?|m|mins?|minutes?|h|hrs?|hours?)(?:\s*ago)?$/
const UNIT_MS: Record<string, number> = { s: 1000, m: 60_000, h: 3_600_000 }

function parseSince(since: unknown, now: number): number | undefined {
  if (typeof since === 'number' && Number.isFinite(since))
    return since > EPOCH_MS_FROM ? since : now - Math.max(0, since) * 1000
  if (typeof since !== 'string') return undefined
  const [, amount, unit] = RELATIVE_TIME.exec(since.trim().toLowerCase()) ?? []
  if (unit) return now - Number(amount) * UNIT_MS[unit.charAt(0)]!
  // Date.parse finds a date in almost any text that has a number in it.
  return (/\d{4}/.test(since) && Date.parse(since)) || undefined
}

/** The newest states that match the query, oldest first. */
export function recallEntries(
  entries: readonly ScreenTimelineEntry[],
  query: JsonObject,
  now: number,
): ScreenTimelineEntry[] {
  const since = parseSince(query.since, now)
  const words = String(query.query ?? '')
    .toLowerCase()
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, MAX_WORDS)
  const filtered = since !== undefined || words.length > 0
  const count = Math.trunc(Number(query.last_n)) || (filtered ? RECALL_MAX_ENTRIES : UNFILTERED_ENTRIES)
  return entries
    .filter(({ lastSeen, app, window, url, digest }) => {
      const text = [app, window, url, ...digest].join(' ').toLowerCase()
      return lastSeen >= (since ?? 0) && words.every((word) => text.includes(word))
    })
    .slice(-clamp(count, 1, RECALL_MAX_ENTRIES))
}

/** The last state that was first seen at or before the time. */
export const stateAt = (
  entries: readonly ScreenTimelineEntry[],
  time: number,
): ScreenTimelineEntry | undefined => entries.findLast(({ at }) => at <= time)
