import { readFileSync } from 'node:fs'
import { messageOf } from '../../shared/util/message-of.ts'
import { moveAside } from './atomic-files.ts'
import { errorCode } from './disk-full.ts'
import { DurableFile } from './durable-file.ts'

/** A file with a JSON list. A damaged one is moved aside, and one that can't be read is never overwritten. */
export class StoredList {
  readonly #file: DurableFile
  readonly #store: string

  constructor(path: string, store: string) {
    this.#file = new DurableFile(path, { store })
    this.#store = store
  }

  read(): unknown[] {
    const { path } = this.#file
    try {
      const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
      if (!Array.isArray(stored)) throw new Error('the file holds no list')
      return stored
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return []
      console.warn(`[jarn-durable] the ${this.#store} could not be read:`, messageOf(error))
      try {
        moveAside(path)
      } catch {
        this.#file.dispose()
      }
      return []
    }
  }

  write(rows: readonly object[]): void {
    this.#file.write(JSON.stringify(rows))
  }
}
