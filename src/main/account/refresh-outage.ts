/*
 * Turns a run of failed refreshes into a growing wait before the next one. The first failure opens
 * a record, further failures push its next allowed time back, and a recovery drops it. No timer
 * runs here: the caller has to read the wait and keep to it.
 */
import { clamp } from '../../shared/util/clamp.ts'

const REFRESH_BACKOFF_MS: readonly number[] = [10_000, 30_000, 60_000, 300_000, 900_000]
const BACKOFF_JITTER = 0.2
const LONG_OUTAGE_MS = 60 * 60_000

/**
 * Attempts count from 1, and from the fifth on the wait stays at the last step. Jitter only
 * lengthens it: attempt 2 with jitter 0.5 gives 30_000 * 1.1 = 33_000 ms.
 */
function refreshBackoffMs(attempt: number, jitter: number): number {
  const index = clamp(attempt, 1, REFRESH_BACKOFF_MS.length) - 1
  return Math.round(REFRESH_BACKOFF_MS[index]! * (1 + BACKOFF_JITTER * clamp(jitter, 0, 1)))
}

interface OutageDeps {
  now(): number
  random(): number
}

/** Tracks how long the auth service has been unreachable, and when to retry. */
export class RefreshOutage {
  readonly #deps: OutageDeps
  /**
   * Undefined while no outage is known.
   */
  #current: { since: number; attempts: number; nextAt: number; longLogged: boolean } | undefined

  constructor(deps: OutageDeps) {
    this.#deps = deps
  }

  /** 0 when the next attempt may start. */
  get waitMs(): number {
    return this.#current ? Math.max(this.#current.nextAt - this.#deps.now(), 0) : 0
  }

  noteUnreachable(error: Error): void {
    const now = this.#deps.now()
    // Later failures keep the first one's start time, from which the length of the outage is
    // measured.
    this.#current ??= { since: now, attempts: 0, nextAt: now, longLogged: false }
    const outage = this.#current
    outage.attempts += 1
    outage.nextAt = now + refreshBackoffMs(outage.attempts, this.#deps.random())
    if (outage.attempts === 1)
      console.warn(
        `[jarn-auth] refresh unreachable (${error.message}); keeping the session and retrying with backoff`,
      )
    else if (!outage.longLogged && now - outage.since >= LONG_OUTAGE_MS) {
      // Set once per outage, so later failures stay quiet. The hour is checked only when a failure
      // is noted, so the warning can come well after it.
      outage.longLogged = true
      const minutes = Math.floor((now - outage.since) / 60_000)
      console.warn(
        `[jarn-auth] refresh still unreachable after ${minutes} min; keeping the session, retrying quietly`,
      )
    }
  }

  noteRecovered(): void {
    // Without an outage there is nothing to end, so repeated calls log nothing.
    if (!this.#current) return
    const seconds = Math.floor((this.#deps.now() - this.#current.since) / 1000)
    // The attempt count goes with the record, so the next outage starts again from the shortest
    // wait.
    this.#current = undefined
    console.log(`[jarn-auth] refresh reachable again after ${seconds}s`)
  }
}
