/*
 * Remembers by key which meetings were announced, in a map that the first `has` or `mark` fills
 * from the file. From then on the map answers, and `mark` rewrites the whole file.
 */
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { StoredFile } from '../stored-file.ts'

const FILE_FORMAT = { store: 'heads-ups', version: 1, maxBytes: 256 * 1024 }
/**
 * Must outlast the time in which a meeting can still be announced, or it would be told twice.
 */
const KEPT_FOR_MS = 2 * 24 * 3_600_000

/** The meetings that the user was told of, also before a restart. */
export class FiredStore {
  readonly #file: StoredFile
  /** When the user was told, by the key of the event. */
  #toldAt: Map<string, number> | undefined

  constructor(path: string) {
    this.#file = new StoredFile(path, FILE_FORMAT)
  }

  has(key: string): boolean {
    return this.#load().has(key)
  }

  mark(keys: readonly string[]): void {
    const now = Date.now()
    // A key that is marked again gets the new time.
    const marked = new Map([...this.#load(), ...keys.map((key) => [key, now] as const)])
    this.#toldAt = new Map([...marked].filter(([, toldAt]) => now - toldAt <= KEPT_FOR_MS))
    this.#file.write({ fired: Object.fromEntries(this.#toldAt) })
  }

  #load(): Map<string, number> {
    if (this.#toldAt) return this.#toldAt
    let fired: unknown
    try {
      fired = this.#file.read()?.fired
    } catch (error) {
      // After a failed read the store starts out empty, so an earlier meeting may be announced
      // again.
      console.warn('[jarn-calendar] The announced meetings could not be read.', messageOf(error))
    }
    this.#toldAt = new Map(
      Object.entries(asObject(fired) ?? {}).flatMap(([key, toldAt]) =>
        typeof toldAt === 'number' ? [[key, toldAt]] : [],
      ),
    )
    return this.#toldAt
  }
}
