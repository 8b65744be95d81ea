import { writeFileAtomicSync } from './atomic-files.ts'
import { errorCode, isDiskFullError } from './disk-full.ts'
import { reportPersistence } from './persistence-events.ts'
import { type RetryOptions, RetryTimer } from './retry-timer.ts'

interface DurableFileOptions extends RetryOptions {
  /** The store's name in warnings and persistence events. */
  store: string
  mode?: number
  warn?: (line: string) => void
}

export type WriteResult = { ok: true } | { ok: false; diskFull: boolean; code?: string }

const unsaved = new Set<DurableFile>()

/** Makes one last attempt to write all held content, at process exit. */
export function flushDurableFiles(): void {
  for (const file of [...unsaved]) file.flush()
}

/**
 * A file that is always written whole. Content that could not be written stays in memory and is tried
 * again until it is saved or replaced. It only writes: its owner reads the file.
 */
export class DurableFile {
  readonly path: string
  readonly #store: string
  readonly #mode: number | undefined
  readonly #warn: (line: string) => void
  readonly #retry: RetryTimer
  #held: string | Uint8Array | undefined
  #failing = false
  #disposed = false

  constructor(path: string, { store, mode, warn, ...retry }: DurableFileOptions) {
    this.path = path
    this.#store = store
    this.#mode = mode
    this.#warn = warn ?? ((line) => console.warn(line))
    this.#retry = new RetryTimer(() => this.flush(), retry)
  }

  /** Whether content is held that is not on the disk. */
  get pending(): boolean {
    return this.#held !== undefined
  }

  write(encoded: string | Uint8Array): WriteResult {
    if (this.#disposed) return { ok: false, diskFull: false }
    this.#held = encoded
    return this.flush()
  }

  /** Takes over content that another writer of the same file just failed to save. */
  hold(encoded: string | Uint8Array): void {
    if (this.#disposed) return
    this.#held = encoded
    this.#failing = true
    unsaved.add(this)
    this.#retry.schedule()
  }

  /** Call when another writer of the same file has saved newer content. */
  settledElsewhere(): void {
    this.#held = undefined
    this.#failing = false
    unsaved.delete(this)
    this.#retry.succeeded()
  }

  /** Tries the held content now. */
  flush(): WriteResult {
    if (this.#held === undefined) return { ok: true }
    try {
      writeFileAtomicSync(this.path, this.#held, { mode: this.#mode })
    } catch (error) {
      return this.#failed(error)
    }
    const recovered = this.#failing
    this.settledElsewhere()
    if (recovered) this.#warn(`[jarn-durable] ${this.#store} saved again after a write failure.`)
    reportPersistence({ store: this.#store, ok: true, diskFull: false, path: this.path })
    return { ok: true }
  }

  #failed(error: unknown): WriteResult {
    const code = errorCode(error)
    const failure = { ok: false as const, diskFull: isDiskFullError(error), ...(code && { code }) }
    if (!this.#failing) {
      this.#failing = true
      this.#warn(
        `[jarn-durable] ${this.#store} could not be saved (${code ?? 'error'}); kept in memory and retrying. Running work continues.`,
      )
    }
    reportPersistence({ store: this.#store, ...failure, path: this.path })
    if (!this.#disposed) {
      unsaved.add(this)
      this.#retry.schedule()
    }
    return failure
  }

  /** Ends the retries; what is still held is written only by a `flush`. */
  dispose(): void {
    this.#disposed = true
    unsaved.delete(this)
    this.#retry.cancel()
  }
}
