import { readFileSync, statSync } from 'node:fs'
import { asObject, type JsonObject } from '../../shared/util/json.ts'
import { moveAside } from '../storage/atomic-files.ts'
import { DurableFile } from '../storage/durable-file.ts'

interface StoredFileOptions {
  store: string
  version: number
  maxBytes: number
  /** What to report in place of the usual reasons. */
  reasons?: typeof REASONS
}

const REASONS = { tooLarge: 'too large', invalid: 'unknown shape', full: 'storage limit reached' }

/** A JSON object with a format version. A file that cannot be read is never overwritten. */
export class StoredFile {
  readonly #file: DurableFile
  readonly #version: number
  readonly #maxBytes: number
  readonly #reasons: typeof REASONS

  constructor(path: string, { store, version, maxBytes, reasons = REASONS }: StoredFileOptions) {
    this.#file = new DurableFile(path, { store, warn() {} })
    this.#version = version
    this.#maxBytes = maxBytes
    this.#reasons = reasons
  }

  /**
   * Returns null when there is no file. Throws when the file is unreadable or one of `lists` is not a list, after
   * moving the file aside. If that fails too, nothing is written for the rest of the run.
   */
  read(...lists: string[]): JsonObject | null {
    const { path } = this.#file
    try {
      const size = statSync(path, { throwIfNoEntry: false })?.size
      if (size === undefined) return null
      if (size > this.#maxBytes) throw new Error(this.#reasons.tooLarge)
      const stored = asObject(JSON.parse(readFileSync(path, 'utf8')))
      if (stored?.version !== this.#version || !lists.every((name) => Array.isArray(stored[name])))
        throw new Error(this.#reasons.invalid)
      return stored
    } catch (error) {
      try {
        moveAside(path)
      } catch {
        this.#file.dispose()
      }
      throw error
    }
  }

  /** Returns the reason when the content was not saved. A failed write is retried in the background. */
  write(content: object): string | null {
    const encoded = JSON.stringify({ version: this.#version, ...content })
    if (Buffer.byteLength(encoded) > this.#maxBytes) return this.#reasons.full
    const result = this.#file.write(encoded)
    return result.ok ? null : (result.code ?? 'write failed')
  }
}
