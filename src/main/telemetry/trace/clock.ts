import type { ClockReply } from '../../../shared/ipc/diagnostics.ts'
import { preciseNowMs } from '../../../shared/util/precise-clock.ts'
import { type TraceClock, tracing } from './state.ts'

/** A page's clock that differs by more has been measured wrongly. */
export const CLOCK_LIMIT_MS = 60_000
/** `preciseNowMs` keeps within this of the true time. */
export const MAIN_CLOCK_BAND_MS = 1
/** From then on, a good measurement may replace a better one. */
export const CLOCK_STALE_MS = 5 * 60_000
const CLOCK_GOOD_MS = 2
/** A clock that is less certain does not move spans between traces. */
const SHIFT_UNCERTAINTY_MS = 5

export function answerClockPing(): ClockReply {
  return tracing.enabled ? { mainMs: preciseNowMs() } : { enabled: false }
}

const within = (value: unknown, low: number, high: number): value is number =>
  typeof value === 'number' && value >= low && value <= high

/** Compares a page's measurement with the current clock, and returns the one that is kept. */
export function acceptClockReport(report: unknown): TraceClock | null {
  const { offsetMs, uncertaintyMs, rttMs, samples } = Object(report) as Record<string, unknown>
  const clock = tracing.clock
  if (!within(offsetMs, -CLOCK_LIMIT_MS, CLOCK_LIMIT_MS) || !within(uncertaintyMs, 0, CLOCK_LIMIT_MS))
    return clock ?? null
  const total = uncertaintyMs + MAIN_CLOCK_BAND_MS
  if (clock?.source === 'ping' && total > clock.uncertaintyMs) {
    const stale = Date.now() - clock.at > CLOCK_STALE_MS
    if (!stale || total > CLOCK_GOOD_MS + MAIN_CLOCK_BAND_MS) return clock
  }
  tracing.clock = { offsetMs, uncertaintyMs: total, at: Date.now(), source: 'ping' }
  if (within(rttMs, 0, CLOCK_LIMIT_MS)) tracing.clock.rttMs = rttMs
  if (Number.isInteger(samples) && within(samples, 1, 1000)) tracing.clock.samples = samples
  return tracing.clock
}

/** Uses a batch's send time as a rough clock estimate until a ping gives a better one. */
export function acceptBatchClock(epochMs: unknown): void {
  if (typeof epochMs !== 'number' || !Number.isFinite(epochMs) || tracing.clock?.source === 'ping') return
  const offsetMs = preciseNowMs() - epochMs
  const uncertaintyMs = Math.max(1, Math.abs(offsetMs))
  tracing.clock = { offsetMs, uncertaintyMs, at: Date.now(), source: 'batch' }
}

/** Returns the offset from a page's clock to this one, when it is known precisely enough. */
export function pageShiftUs(): number {
  const clock = tracing.clock
  return clock?.source === 'ping' && clock.uncertaintyMs <= SHIFT_UNCERTAINTY_MS ? clock.offsetMs * 1000 : 0
}
