import { ROUTE_VERDICT_SLO_MS } from './ask-flags.ts'

const ROUTE_VERDICT_SLO_ALERT_MS = 60_000

let alertedAt = Number.NEGATIVE_INFINITY
let suppressed = 0

/** Returns true for a route that took too long to decide, and logs a rate-limited warning. */
export function routeSloCheck(verdictMs: number, route: string, now = Date.now()): boolean {
  if (!Number.isFinite(verdictMs) || verdictMs <= ROUTE_VERDICT_SLO_MS) return false
  if (now - alertedAt < ROUTE_VERDICT_SLO_ALERT_MS) {
    suppressed += 1
    return true
  }
  const name = /^[a-z][a-z\d_-]{0,31}$/.test(route) ? route : 'other'
  const more = suppressed > 0 ? ` (+${suppressed} more since the last alert)` : ''
  console.warn(
    `[jarn-slo] route verdict ms=${Math.round(verdictMs)} slo=${ROUTE_VERDICT_SLO_MS} route=${name} breached${more}`,
  )
  alertedAt = now
  suppressed = 0
  return true
}
