import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { BackgroundTurnError, providerWaitLine } from './turn-error.ts'

const ATTEMPTS = 6
const RETRY_BASE_MS = 2000
const RETRY_MAX_MS = 60_000
const RETRY_AFTER_MAX_MS = 120_000
/** A laptop may sleep, or change its network, in the middle of a task. */
const OFFLINE_WAIT_MS = 30 * 60_000

interface RetryDeps {
  signal: AbortSignal
  /** For the log: the number of the turn. */
  turn: number
  onWait(line: string): void
  /** Runs after each wait, so that what the user wrote meanwhile goes with the next attempt. */
  beforeRetry(): Promise<void>
  sleep?(ms: number, signal: AbortSignal): Promise<unknown>
  random?(): number
}

/**
 * Repeats an attempt while trying again can help. Without a connection the attempts do not run out; only the total wait
 * is limited.
 */
export async function withRetries<Result>(
  attemptTurn: () => Promise<Result>,
  { signal, turn, onWait, beforeRetry, sleep = sleepAbortable, random = Math.random }: RetryDeps,
): Promise<Result> {
  let offlineMs = 0
  for (let attempt = 1; ; attempt++) {
    try {
      return await attemptTurn()
    } catch (error) {
      signal.throwIfAborted()
      if (!(error instanceof BackgroundTurnError) || !error.retryable) throw error
      const { status, retryAfterMs } = error
      const isOffline = status === undefined && offlineMs < OFFLINE_WAIT_MS
      if (attempt >= ATTEMPTS) {
        if (!isOffline) throw error
        attempt = ATTEMPTS - 1
      }
      console.warn(`[jarn-worker] turn ${turn} attempt ${attempt} failed (${status ?? 'network'}); retrying`)
      const backOffMs = Math.min(RETRY_BASE_MS * 2 ** (attempt - 1), RETRY_MAX_MS) * (0.8 + 0.4 * random())
      const waitMs =
        retryAfterMs === undefined ? Math.round(backOffMs) : Math.min(retryAfterMs, RETRY_AFTER_MAX_MS)
      onWait(providerWaitLine(status, attempt, ATTEMPTS, waitMs))
      await sleep(waitMs, signal)
      if (status === undefined) offlineMs += waitMs
      signal.throwIfAborted()
      await beforeRetry()
    }
  }
}
