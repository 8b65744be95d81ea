/*
 * Keeps running counts for each ask and turns them into one log line when the ask ends. The counts
 * live in a map of limited size, so asks that never end do not pile up.
 */
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'

const noCounts = () => ({ plans: 0, steps: 0, failed: 0, refused: 0 })

/** Returns a function that counts each log entry, and returns the ask's metrics line for its "end" entry. */
export function createLoopMetrics(maxAsks = 32): (entry: ActionLogEntry) => string | null {
  const asks = new Map<string, ReturnType<typeof noCounts>>()
  return (entry) => {
    const counts = asks.get(entry.ask_id) ?? noCounts()
    if (!asks.has(entry.ask_id)) setNewest(asks, entry.ask_id, counts, maxAsks)
    if (entry.t === 'plan') counts.plans++
    if (entry.t === 'plan_refused') counts.refused++
    if (entry.t === 'step') counts.steps++
    // A failed step is counted in steps as well: three steps with one failure give steps=3 and
    // failed=1.
    if (entry.t === 'step' && entry.result.state === 'failed') counts.failed++
    if (entry.t !== 'end') return null
    // Removed once reported, so a later entry with the same id would start again from zero.
    asks.delete(entry.ask_id)
    const fields = {
      ask: entry.ask_id.slice(0, 12),
      status: entry.status,
      turns: entry.turns,
      ...counts,
      ms: Math.round(entry.ms),
      ttfw_ms: entry.ttfw_ms ?? '-',
      ttfa_ms: entry.ttfa_ms ?? '-',
    }
    return `[jarn-loop-metrics] ${Object.entries(fields)
      .map((field) => field.join('='))
      .join(' ')}`
  }
}
