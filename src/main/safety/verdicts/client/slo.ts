/**
 * Compares the duration of answered runs with a limit for their battery and limits how often it
 * alerts. The map in the closure holds the last alert and the count of breaches held back since
 * then.
 */
const VERDICT_SLO_MS: Record<string, number> = { lane: 500, dispatch: 500, control: 600, 'ax-step': 800 }
const DEFAULT_SLO_MS = 1500
export const VERDICT_SLO_ALERT_WINDOW_MS = 60_000

export type SloCheck = ReturnType<typeof createSloCheck>

/** Alerts about answered runs that were too slow, at most once in a window for each battery. */
export function createSloCheck(alert: (line: string) => void, now = () => performance.now()) {
  const breaches = new Map<string, { lastAlertAt: number; suppressed: number }>()

  return (battery: string, status: string, ms: number): void => {
    const slo = VERDICT_SLO_MS[battery] ?? DEFAULT_SLO_MS
    if (status !== 'ok' || ms <= slo) return
    const last = breaches.get(battery)
    // Lane runs of 700 ms at 0, 10, 20 and 70 seconds give two alerts, the second with "+2 more".
    if (last && now() - last.lastAlertAt < VERDICT_SLO_ALERT_WINDOW_MS) {
      last.suppressed++
      return
    }
    breaches.set(battery, { lastAlertAt: now(), suppressed: 0 })
    const more = last?.suppressed ? ` (+${last.suppressed} more since the last alert)` : ''
    alert(`[jarn-slo] verdict battery=${battery} ms=${Math.round(ms)} slo=${slo} breached${more}`)
  }
}
