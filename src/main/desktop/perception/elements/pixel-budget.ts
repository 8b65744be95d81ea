import { clamp } from '../../../../shared/util/clamp.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'

const PIXEL_BUDGET_RING = 20
const PIXEL_BUDGET_MIN_SAMPLES = 3
const PIXEL_BUDGET_MIN_MS = 300
const PIXEL_BUDGET_MAX_MS = 3000
const PIXEL_COOLDOWN_MS = 20_000
const PIXEL_COOLDOWN_KEYS = 64
const PIXEL_INTERACTIVE_SKIP_ROWS = 120
const PIXEL_INTERACTIVE_CAP_MS = 1500

interface PassFacts {
  /** "pid:windowId" */
  key?: string
  /** Pixel rows are the main source of labels for this observation. */
  thin?: boolean
  axInteractiveRows?: number
}

const appOf = (key: string) => key.split(':')[0]!

/** Learns how long text recognition takes, and decides whether a pass runs and how long it may take. */
export class PixelPassBudget {
  #ring: number[] = []
  readonly #cooling = new Map<string, number>()
  readonly #sessionSkip = new Set<string>()

  noteAnswered(waitMs: number): void {
    if (Number.isFinite(waitMs) && waitMs >= 0) this.#ring = [...this.#ring, waitMs].slice(-PIXEL_BUDGET_RING)
  }

  /** The wait counts as a sample, so that a helper that has become slower gets more time at the next pass. */
  noteTimeout(key?: string, waitMs = Number.NaN): void {
    this.noteAnswered(Math.min(waitMs, PIXEL_BUDGET_MAX_MS))
    if (!key) return
    setNewest(this.#cooling, key, Date.now() + PIXEL_COOLDOWN_MS, PIXEL_COOLDOWN_KEYS)
    if (waitMs >= PIXEL_BUDGET_MAX_MS && this.#sessionSkip.size < PIXEL_COOLDOWN_KEYS)
      this.#sessionSkip.add(appOf(key))
  }

  skippedForSession(key?: string): boolean {
    return !!key && this.#sessionSkip.has(appOf(key))
  }

  resetSamples(): void {
    this.#ring = []
  }

  budgetMs({ axInteractiveRows }: PassFacts = {}): number {
    const p90 = this.#ring.toSorted((a, b) => a - b)[Math.ceil(this.#ring.length * 0.9) - 1]!
    const base =
      this.#ring.length < PIXEL_BUDGET_MIN_SAMPLES
        ? PIXEL_BUDGET_MAX_MS
        : Math.round(clamp(2 * p90, PIXEL_BUDGET_MIN_MS, PIXEL_BUDGET_MAX_MS))
    const rows = numberOr(axInteractiveRows, null)
    if (rows === null) return base
    return rows >= PIXEL_INTERACTIVE_SKIP_ROWS ? 0 : Math.min(base, PIXEL_INTERACTIVE_CAP_MS)
  }

  coolingDown(key = ''): boolean {
    if (Date.now() < (this.#cooling.get(key) ?? 0)) return true
    this.#cooling.delete(key)
    return false
  }

  plan(facts: PassFacts = {}): { skip: boolean; timeoutMs: number } {
    const { key, thin, axInteractiveRows } = facts
    const budget = this.budgetMs(facts)
    if (budget === 0 || this.skippedForSession(key) || (!thin && this.coolingDown(key)))
      return { skip: true, timeoutMs: 0 }
    const full = Number.isFinite(axInteractiveRows) ? PIXEL_INTERACTIVE_CAP_MS : PIXEL_BUDGET_MAX_MS
    return { skip: false, timeoutMs: thin ? full : budget }
  }
}
