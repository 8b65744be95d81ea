/*
 * Decides when the store and the bucket are brought into step, and keeps passes from overlapping.
 * A poll, the delay after a local write, the retry timer and catchUp all lead to reconcile, which
 * holds the running pass in one shared promise. The first failure of a pass sets the health that
 * callers read, and the failure count sets the next retry delay. After stop, no timer is armed and
 * a new pass ends as skipped until start is called again.
 */
import type { SyncHealth } from '../../../shared/memory/sync-health.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { countOf } from '../../../shared/util/words.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../../lifecycle/poll.ts'
import type { MemoryStore } from '../store/memory-store.ts'
import { syncFailureCause } from './failure-cause.ts'
import type { StorageClient } from './storage-client.ts'
import { reconcileOnce } from './sync-pass.ts'

const MEMORY_PULL_INTERVAL_MS = 60_000
const MEMORY_AWAY_PULL_INTERVAL_MS = 15 * 60_000
const CATCH_UP_MS = 500
const MEMORY_PUSH_DEBOUNCE_MS = 1500
export const MEMORY_RETRY_BASE_MS = 2000
const MEMORY_RETRY_MAX_MS = 300_000

type Outcome = 'ok' | 'failed' | 'skipped'

interface MemorySyncOptions {
  store: MemoryStore
  client: StorageClient
  power: IdleTime
  /** Called when the state or the cause changes. */
  onHealth?(): void
}

/** Keeps an account's store and its folder in the bucket in step. Never makes a caller wait and never throws. */
export class MemorySync {
  readonly #options: MemorySyncOptions
  readonly #timers = new Map<'push' | 'retry', NodeJS.Timeout>()
  readonly #pulls: ReturnType<typeof createPoll>
  readonly #counts = { passes: 0, downloads: 0, uploads: 0 }
  #health: SyncHealth = { state: 'ok', failures: 0 }
  #running: Promise<Outcome> | undefined
  #again = false
  #stopped = false
  #reconciled = false
  #heldBackLines = 0
  #passedAt = 0

  constructor(options: MemorySyncOptions) {
    this.#options = options
    this.#pulls = createPoll(
      slowerWhileAway(options.power, MEMORY_PULL_INTERVAL_MS, MEMORY_AWAY_PULL_INTERVAL_MS),
      () => void this.reconcile(),
    )
  }

  start(): void {
    this.#stopped = false
    // Counts like a pass, so catchUp does not wait during the first two minutes after a start.
    this.#passedAt = this.#options.store.now()
    void this.reconcile()
    this.#pulls.start()
  }

  /** A running pass runs to its end. */
  stop(): void {
    this.#stopped = true
    this.#pulls.stop()
    for (const timer of this.#timers.values()) clearTimeout(timer)
    this.#timers.clear()
  }

  noteLocalWrite(): void {
    // Each write restarts the delay, so a burst of writes leads to one push, 1.5 seconds after the
    // last of them.
    this.#arm('push', MEMORY_PUSH_DEBOUNCE_MS, () => this.reconcile())
  }

  health(): SyncHealth {
    return { ...this.#health }
  }

  hasReconciled(): boolean {
    return this.#reconciled
  }

  /**
   * Waits a moment for a pass when there has been none for a while. The user may ask from their phone while nobody is
   * at this computer.
   */
  async catchUp(): Promise<void> {
    const isRecent = this.#options.store.now() - this.#passedAt < 2 * MEMORY_PULL_INTERVAL_MS
    // Joins a running pass directly, because calling reconcile then would also ask for one more
    // pass.
    if (!isRecent) await settledWithin(this.#running ?? this.reconcile(), CATCH_UP_MS, undefined)
  }

  /** Runs a pass. Calls during a pass share its outcome and cause one more pass. */
  reconcile(): Promise<Outcome> {
    if (this.#running !== undefined) {
      this.#again = true
      return this.#running
    }
    // Cleared before the pass begins, so a request made while it runs survives until its end.
    this.#again = false
    this.#running = this.#pass().finally(() => {
      // Has to be cleared before the next call, which would otherwise return this finished promise
      // and start nothing.
      this.#running = undefined
      this.#passedAt = this.#options.store.now()
      if (this.#again) void this.reconcile()
    })
    return this.#running
  }

  #arm(name: 'push' | 'retry', delayMs: number, run: () => unknown): void {
    if (this.#stopped) return
    clearTimeout(this.#timers.get(name))
    const fire = () => {
      // Removed first, so that a failing retry finds the name free and can arm the next one.
      this.#timers.delete(name)
      run()
    }
    this.#timers.set(name, setTimeout(fire, delayMs).unref())
  }

  async #pass(): Promise<Outcome> {
    if (this.#stopped) return 'skipped'
    const { store, client } = this.#options
    const counts = this.#counts
    // One pass can fail in several shards. The first message alone decides the cause of the whole
    // pass.
    let firstFailure: string | undefined
    const fail = (line: string, message: string) => {
      firstFailure ??= message
      this.#logFailure(`[jarn-memory] sync ${line}: ${message}`)
    }
    counts.passes++
    await reconcileOnce({
      store,
      client,
      counts,
      needsAnotherPass: () => {
        this.#again = true
      },
      noteFailure: (what, message) => fail(`${what} failed`, message),
    }).catch((error) => fail('pass threw', messageOf(error)))

    const figures = `pass=${counts.passes} downloads=${counts.downloads} uploads=${counts.uploads} shards=${store.shards().length}`
    if (firstFailure === undefined) this.#passSucceeded(figures)
    else this.#passFailed(firstFailure, figures)
    return firstFailure === undefined ? 'ok' : 'failed'
  }

  #passSucceeded(figures: string): void {
    const { state, failures } = this.#health
    const recovery = `recovered after ${failures} failed ${failures === 1 ? 'pass' : 'passes'} (${countOf(this.#heldBackLines, 'line')} held back)`
    this.#options.store.log(`[jarn-memory] sync ${state === 'failing' ? recovery : 'ok'} ${figures}`)
    this.#heldBackLines = 0
    this.#reconciled = true
    this.#setHealth({ state: 'ok', failures: 0 })
  }

  #passFailed(message: string, figures: string): void {
    const cause = syncFailureCause(message)
    // The time of the first failure in a row is kept. After a success there is none, so it starts
    // at now.
    const { since = this.#options.store.now(), failures } = this.#health
    // Comes before the health changes, so the first failed pass is written out and later ones are
    // only counted.
    this.#logFailure(
      `[jarn-memory] sync failed (${cause}) ${figures}; further failures are quiet until it recovers`,
    )
    this.#setHealth({ state: 'failing', cause, since, failures: failures + 1 })
    // The count is the one before this pass: 0 gives 2 s, 3 gives 16 s, and 8 would give 512 s but
    // is capped at 300 s. A waiting retry is left alone, so failures from polls or writes do not
    // push it back.
    if (!this.#timers.has('retry'))
      this.#arm('retry', Math.min(MEMORY_RETRY_MAX_MS, MEMORY_RETRY_BASE_MS * 2 ** failures), () =>
        this.reconcile(),
      )
  }

  #setHealth(health: SyncHealth): void {
    const changed = health.state !== this.#health.state || health.cause !== this.#health.cause
    this.#health = health
    if (changed) this.#options.onHealth?.()
  }

  #logFailure(line: string): void {
    if (this.#health.state === 'failing') this.#heldBackLines++
    else this.#options.store.log(line)
  }
}
