import {
  closeSync,
  constants,
  copyFileSync,
  ftruncateSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { basename } from 'node:path'
import { attempt } from '../../shared/util/attempt.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { removeQuietly, writeFileAtomicSync } from './atomic-files.ts'
import { errorCode, isDiskFullError } from './disk-full.ts'
import { reportLostStore, reportPersistence } from './persistence-events.ts'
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
 * Writes over the old content, which is many times as fast as a new file in its place. An interrupted write leaves a
 * damaged file, so there must be another one with the same content.
 */
function overwrite(path: string, data: string | Uint8Array, mode = 0o600): void {
  const file = openSync(path, constants.O_WRONLY | constants.O_CREAT, mode)
  try {
    writeFileSync(file, data)
    ftruncateSync(file, Buffer.byteLength(data))
  } finally {
    closeSync(file)
  }
}

/**
 * A file that is always written whole. Content that could not be written stays in memory and is tried again until it is
 * saved or replaced. A second copy, always of the same content, takes the place of a damaged file.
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
  #lost = false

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

  /** Whether there was content that could be read neither from the file nor from its copy. */
  get isLost(): boolean {
    return this.#lost
  }

  /**
   * Returns undefined when there is no file, and after damage that the copy can't repair. `parse` throws for damaged
   * text. The method throws while the file can't be read. A damaged file stays in its place until new content replaces
   * it, so that a full disk can't hide the damage.
   */
  read<Value>(parse: (text: string) => Value): Value | undefined {
    return this.#readWith(parse, (kept) => attempt(() => copyFileSync(this.path, kept)))
  }

  /**
   * As `read`, for a store that goes on without what it can't read: a damaged file is moved aside. Nothing is written
   * for the rest of the run when that fails, or when the file can't be read at all.
   */
  readIfPossible<Value>(parse: (text: string) => Value): Value | undefined {
    try {
      return this.#readWith(parse, (kept) => renameSync(this.path, kept))
    } catch (error) {
      this.#warn(`[jarn-durable] ${basename(this.path)} could not be read: ${messageOf(error)}`)
      this.dispose()
      this.#lose()
      return undefined
    }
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

  /** Call when another writer of the same file has saved newer content. The file `copy` holds it too, and is moved. */
  settledElsewhere(copy: string): void {
    this.#settled(() => renameSync(copy, this.#copyPath))
  }

  #settled(replaceCopy: () => void): void {
    try {
      replaceCopy()
    } catch {
      // An older copy would bring back what was erased since.
      removeQuietly(this.#copyPath)
    }
    this.#held = undefined
    this.#failing = false
    unsaved.delete(this)
    this.#retry.succeeded()
  }

  /** Tries the held content now. */
  flush(): WriteResult {
    if (this.#held === undefined) return { ok: true }
    const held = this.#held
    try {
      writeFileAtomicSync(this.path, held, { mode: this.#mode })
    } catch (error) {
      return this.#failed(error)
    }
    const recovered = this.#failing
    this.#settled(() => overwrite(this.#copyPath, held, this.#mode))
    if (recovered) this.#warn(`[jarn-durable] ${this.#store} saved again after a write failure.`)
    reportPersistence({ store: this.#store, ok: true, diskFull: false, path: this.path })
    return { ok: true }
  }

  get #copyPath(): string {
    return `${this.path}.copy`
  }

  #readWith<Value>(parse: (text: string) => Value, keepAs: (path: string) => unknown): Value | undefined {
    let text: string
    try {
      text = readFileSync(this.path, 'utf8')
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return undefined
      throw error
    }
    try {
      return parse(text)
    } catch (error) {
      const kept = `${this.path}.invalid-${Date.now()}`
      this.#warn(
        `[jarn-durable] ${basename(this.path)} is damaged (${messageOf(error)}) and kept as ${basename(kept)}`,
      )
      keepAs(kept)
    }
    try {
      const copy = readFileSync(this.#copyPath, 'utf8')
      const value = parse(copy)
      this.write(copy)
      return value
    } catch {
      this.#lose()
      return undefined
    }
  }

  #lose(): void {
    this.#lost = true
    reportLostStore(this.path)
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
