import { asObject, type JsonObject } from '../../shared/util/json.ts'
import { DurableFile } from '../storage/durable-file.ts'

interface StoredFileOptions {
  store: string
  version: number
  maxBytes: number
  /** What to report in place of the usual reasons. */
  reasons?: typeof REASONS
}

const REASONS = { tooLarge: 'too large', invalid: 'unknown shape', full: 'storage limit reached' }

/** A JSON object with a format version. */
export class StoredFile {
  readonly #file: DurableFile
  readonly #version: number
  readonly #maxBytes: number
  readonly #reasons: typeof REASONS

  constructor(path: string, { store, version, maxBytes, reasons = REASONS }: StoredFileOptions) {
    this.#file = new DurableFile(path, { store })
    this.#version = version
    this.#maxBytes = maxBytes
    this.#reasons = reasons
  }

  /** Returns null when there is no file, and when neither it nor its copy holds all of the `lists`. */
  read(...lists: string[]): JsonObject | null {
    const parse = (text: string): JsonObject => {
      if (Buffer.byteLength(text) > this.#maxBytes) throw new Error(this.#reasons.tooLarge)
      const stored = asObject(JSON.parse(text))
      if (stored?.version !== this.#version || !lists.every((name) => Array.isArray(stored[name])))
        throw new Error(this.#reasons.invalid)
      return stored
    }
    return this.#file.readIfPossible(parse) ?? null
  }

  /** Returns the reason when the content was not saved. A failed write is retried in the background. */
  write(content: object): string | null {
    const encoded = JSON.stringify({ version: this.#version, ...content })
    if (Buffer.byteLength(encoded) > this.#maxBytes) return this.#reasons.full
    const result = this.#file.write(encoded)
    return result.ok ? null : (result.code ?? 'write failed')
  }
}
