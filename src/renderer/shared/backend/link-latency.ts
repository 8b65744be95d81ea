const MIN_SAMPLES = 3

/** The upper of the two middle ones when their number is even. */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]

const isDuration = (ms: number | null | undefined): ms is number => Number.isFinite(ms) && ms! >= 0

/** How much the link adds to the backend's own time, so that calls can be given more time on a slow one. */
export class LinkLatency {
  readonly #capacity: number
  /** What the link added to each call, oldest first. */
  #samples: number[] = []
  /** The backend's own times. */
  #server: number[] = []

  constructor(capacity = 20) {
    this.#capacity = capacity
  }

  record(wallMs: number, serverMs?: number | null): void {
    if (!isDuration(wallMs) || wallMs === 0 || !isDuration(serverMs)) return
    this.#server = [...this.#server, serverMs].slice(-this.#capacity)
    this.#add(wallMs - serverMs)
  }

  /** Records a call that timed out. Otherwise a link so slow that all calls time out would never be noticed. */
  recordTimeout(wallMs: number): void {
    if (isDuration(wallMs) && wallMs > 0) this.#add(wallMs - (median(this.#server) ?? 0))
  }

  /** Undefined until enough is known. */
  overheadP50(): number | undefined {
    return this.#samples.length < MIN_SAMPLES ? undefined : median(this.#samples)
  }

  reset(): void {
    this.#samples = []
    this.#server = []
  }

  #add(overheadMs: number): void {
    this.#samples = [...this.#samples, Math.max(0, overheadMs)].slice(-this.#capacity)
  }
}
