import { clamp } from '../../../shared/util/clamp.ts'

const WINDOW = 30
const MIN_SAMPLES = 5
export const DEFAULT_BUDGET_MS = 12_000
export const MIN_BUDGET_MS = 6000
export const MAX_BUDGET_MS = 25_000
const HEADROOM = 1.5

/** How long each service took to answer lately, from which the time for its next ask follows. */
export class ConnectorLatency {
  readonly #samples = new Map<string, number[]>()

  record(service: string, ms: number): void {
    if (!service || !Number.isFinite(ms) || ms < 0) return
    this.#samples.set(service, [...(this.#samples.get(service) ?? []), ms].slice(-WINDOW))
  }

  /** The ask used up its time. */
  timedOut(service: string): void {
    this.record(service, MAX_BUDGET_MS)
  }

  /** The 95th percentile, or null while there are few samples. */
  p95(service: string): number | null {
    const sorted = (this.#samples.get(service) ?? []).toSorted((one, other) => one - other)
    return sorted.length < MIN_SAMPLES ? null : sorted[Math.ceil(0.95 * sorted.length) - 1]!
  }

  budgetMs(service: string): number {
    const p95 = this.p95(service)
    return p95 === null ? DEFAULT_BUDGET_MS : clamp(Math.ceil(p95 * HEADROOM), MIN_BUDGET_MS, MAX_BUDGET_MS)
  }
}
