/*
 * Keeps a list as JSON text in one durable file; valid JSON that is not an array counts as
 * unreadable.
 */
import { DurableFile, type WriteResult } from './durable-file.ts'

function listIn(text: string): unknown[] {
  const stored: unknown = JSON.parse(text)
  if (!Array.isArray(stored)) throw new Error('it holds no list')
  return stored
}

/** A file with a JSON list. */
export class StoredList {
  readonly #file: DurableFile

  constructor(path: string, store: string) {
    this.#file = new DurableFile(path, { store })
  }

  read(): unknown[] {
    return this.#file.readIfPossible(listIn) ?? []
  }

  write(rows: readonly object[]): WriteResult {
    return this.#file.write(JSON.stringify(rows))
  }

  close(): void {
    // Flushing has to come before disposal, while the file can still write what is pending.
    this.#file.flush()
    this.#file.dispose()
  }
}
