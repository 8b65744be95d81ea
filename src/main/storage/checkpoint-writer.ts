import { writeFileAtomic, writeFileAtomicSync } from './atomic-files.ts'
import { errorCode, isDiskFullError } from './disk-full.ts'
import { reportPersistence } from './persistence-events.ts'
import { type RetryOptions, RetryTimer } from './retry-timer.ts'

/** A step must not start, because the record that prevents it from running twice is not on disk. */
export class CheckpointNotDurableError extends Error {
  override readonly name = 'CheckpointNotDurableError'
  readonly code: string

  constructor(code = 'ENOSPC') {
    super(
      'Your Mac is out of disk space, so I stopped before the next step: I could not save my place, and a step that cannot be recorded could run twice after a crash. Free some space, then resume the task.',
    )
    this.code = code
  }
}

/** Writes one file's checkpoints in call order. On a full disk the newest one lives in memory until it is saved. */
export class OrderedCheckpointWriter {
  readonly #path: string
  readonly #store: string
  readonly #warn: (line: string) => void
  readonly #retry: RetryTimer
  #chain: Promise<void> = Promise.resolve()
  #latest: string | Uint8Array | undefined
  #saved: string | Uint8Array | undefined
  readonly #ended = new AbortController()
  #degraded = false
  #disposed = false

  constructor(
    path: string,
    store = 'checkpoint',
    warn: (line: string) => void = (line) => console.warn(line),
    retry: RetryOptions = {},
  ) {
    this.#path = path
    this.#store = store
    this.#warn = warn
    this.#retry = new RetryTimer(() => {
      if (this.#degraded && this.#latest !== undefined) this.write(this.#latest).catch(() => {})
    }, retry)
  }

  get inMemoryOnly(): boolean {
    return this.#degraded
  }

  /** Resolves when every write queued so far has succeeded or failed. */
  settled(): Promise<void> {
    return this.#chain
  }

  /** With `requireDurable`, a checkpoint that only lives in memory rejects. */
  write(encoded: string | Uint8Array, { requireDurable = false } = {}): Promise<void> {
    this.#latest = encoded
    this.#retry.cancel()
    const step = this.#chain.then(() => this.#save(encoded, requireDurable))
    this.#chain = step.catch(() => {})
    return step
  }

  async #save(encoded: string | Uint8Array, requireDurable: boolean): Promise<void> {
    const { signal } = this.#ended
    try {
      await writeFileAtomic(this.#path, encoded, { mkdir: false, signal })
    } catch (error) {
      if (signal.aborted) throw error
      return this.#failed(error, requireDurable)
    }
    this.#saved = encoded
    if (this.#degraded) this.#warn(`[jarn-durable] ${this.#store} saved again after a write failure.`)
    this.#degraded = false
    this.#retry.succeeded()
    reportPersistence({ store: this.#store, ok: true, diskFull: false, path: this.#path })
  }

  #failed(error: unknown, requireDurable: boolean): void {
    const code = errorCode(error)
    const diskFull = isDiskFullError(error)
    reportPersistence({ store: this.#store, ok: false, diskFull, ...(code && { code }), path: this.#path })
    if (diskFull && !this.#degraded) {
      this.#degraded = true
      this.#warn(
        `[jarn-durable] ${this.#store} could not be saved (${code ?? 'ENOSPC'}); the task keeps running from memory.`,
      )
    }
    // A checkpoint held in memory is retried until it is saved, whatever error a later attempt meets.
    if (this.#degraded && !this.#disposed) this.#retry.schedule()
    if (!diskFull) throw error
    if (requireDurable) throw new CheckpointNotDurableError(code)
  }

  dispose(): void {
    this.#disposed = true
    this.#retry.cancel()
  }

  /** For the end of the application: the newest checkpoint may still wait for a slow disk. Later ones are dropped. */
  endNow(): void {
    if (this.#ended.signal.aborted) return
    this.dispose()
    this.#ended.abort()
    if (this.#latest === undefined || this.#latest === this.#saved) return
    try {
      writeFileAtomicSync(this.#path, this.#latest, { mkdir: false })
    } catch (error) {
      this.#warn(
        `[jarn-durable] the last ${this.#store} could not be saved (${errorCode(error) ?? 'error'}).`,
      )
    }
  }
}
