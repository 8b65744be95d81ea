import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { type DiskProducer, MB } from '../../../storage/disk-budget.ts'

const VERDICT_DATASET_MAX_BYTES = 5 * MB

/** The diagnostics of verdict runs, one JSON line each, with one older generation. */
export class VerdictDataset {
  readonly path: string
  readonly #dir: string
  readonly #maxBytes: number

  constructor(dir: string, maxBytes = VERDICT_DATASET_MAX_BYTES) {
    this.path = join(dir, 'pre-route.jsonl')
    this.#dir = dir
    this.#maxBytes = maxBytes
  }

  diskProducer(): DiskProducer {
    return {
      name: 'judge-dataset',
      dir: this.#dir,
      capBytes: 2 * this.#maxBytes + MB,
      lowDiskCapBytes: this.#maxBytes,
    }
  }

  append(row: object): void {
    try {
      mkdirSync(this.#dir, { recursive: true, mode: 0o700 })
      if ((statSync(this.path, { throwIfNoEntry: false })?.size ?? 0) > this.#maxBytes) this.#rotate()
      appendFileSync(this.path, `${JSON.stringify({ at: new Date().toISOString(), ...row })}\n`, {
        mode: 0o600,
      })
    } catch {
      // The row is lost; a verdict must not fail because of its diagnostic.
    }
  }

  #rotate(): void {
    try {
      rmSync(`${this.path}.1`, { force: true })
      renameSync(this.path, `${this.path}.1`)
    } catch {
      // The file grows until the next append rotates it.
    }
  }
}
