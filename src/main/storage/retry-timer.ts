export interface Timers {
  setTimeout(run: () => void, ms: number): unknown
  clearTimeout(timer: unknown): void
}

/** Retries never keep the process alive. */
export const realTimers: Timers = {
  setTimeout: (run, ms) => setTimeout(run, ms).unref(),
  clearTimeout: (timer) => clearTimeout(timer as NodeJS.Timeout),
}

/** The waits between attempts to write again; the last one repeats. */
const WRITE_BEHIND_RETRY_MS: readonly number[] = [1_000, 5_000, 15_000, 60_000]
const LAST_RESORT_RETRY_MS = 60_000

export interface RetryOptions {
  retryMs?: readonly number[]
  timers?: Timers
}

/** At most one retry is pending; each one waits longer than the last until a success. */
export class RetryTimer {
  readonly #run: () => void
  readonly #delays: readonly number[]
  readonly #timers: Timers
  #attempt = 0
  #pending: unknown

  constructor(run: () => void, { retryMs = WRITE_BEHIND_RETRY_MS, timers = realTimers }: RetryOptions = {}) {
    this.#run = run
    this.#delays = retryMs
    this.#timers = timers
  }

  schedule(): void {
    if (this.#pending !== undefined) return
    const delay = this.#delays[Math.min(this.#attempt, this.#delays.length - 1)] ?? LAST_RESORT_RETRY_MS
    this.#attempt += 1
    this.#pending = this.#timers.setTimeout(() => {
      this.#pending = undefined
      this.#run()
    }, delay)
  }

  cancel(): void {
    if (this.#pending === undefined) return
    this.#timers.clearTimeout(this.#pending)
    this.#pending = undefined
  }

  succeeded(): void {
    this.cancel()
    this.#attempt = 0
  }
}
