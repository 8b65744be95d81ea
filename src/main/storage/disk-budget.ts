import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { numberOr } from '../../shared/util/json.ts'

export const MB = 1024 * 1024

export type BudgetReason = 'launch' | 'low-disk'

/** One kind of file that Jarn produces by itself. */
export interface DiskProducer {
  /** A second producer of the same name replaces the first. */
  name: string
  /** The folder whose direct entries are removed, oldest first. */
  dir?: string
  /** Folders that count, but from which nothing is removed. */
  dirs?: readonly string[]
  capBytes: number
  /** The cap while space is low; default a quarter of `capBytes`. */
  lowDiskCapBytes?: number
  /** The most entries that `dir` may hold. */
  maxEntries?: number
  /** Younger entries stay. Default a minute. */
  minAgeMs?: number
  measure?(): number | Promise<number>
  /** Frees space in the producer's own way instead of by age. Returns the bytes freed. */
  prune?(over: { capBytes: number; usedBytes: number; reason: BudgetReason }): number | Promise<number>
}

export interface DiskBudgetResult {
  name: string
  usedBytes: number
  capBytes: number
  freedBytes: number
  removed: number
}

interface PruneOptions {
  maxEntries?: number
  minAgeMs?: number
  now?: () => number
}

/** The bytes of a file, or of everything in a folder; links are not followed. */
async function sizeOf(path: string): Promise<number> {
  const found = await lstat(path).catch(() => undefined)
  if (!found?.isDirectory()) return found?.size ?? 0
  let total = 0
  for (const name of await readdir(path).catch(() => [])) total += await sizeOf(join(path, name))
  return total
}

export async function sizeOfAll(paths: readonly string[]): Promise<number> {
  let total = 0
  for (const path of paths) total += await sizeOf(path)
  return total
}

/** Removes a folder's oldest entries until it is within its caps. */
export async function pruneOldest(
  dir: string,
  capBytes: number,
  { maxEntries = Number.POSITIVE_INFINITY, minAgeMs = 60_000, now = Date.now }: PruneOptions = {},
): Promise<{ freedBytes: number; removed: number }> {
  const entries: { path: string; bytes: number; changedAt: number }[] = []
  for (const name of await readdir(dir).catch(() => [])) {
    const path = join(dir, name)
    const changedAt = await lstat(path).then(
      (found) => found.mtimeMs,
      () => now(),
    )
    entries.push({ path, bytes: await sizeOf(path), changedAt })
  }
  entries.sort((a, b) => a.changedAt - b.changedAt)
  let total = entries.reduce((sum, entry) => sum + entry.bytes, 0)
  let freedBytes = 0
  let removed = 0
  for (const { path, bytes, changedAt } of entries) {
    if (total <= capBytes && entries.length - removed <= maxEntries) break
    if (now() - changedAt < minAgeMs) continue
    try {
      await rm(path, { recursive: true })
    } catch {
      continue
    }
    total -= bytes
    freedBytes += bytes
    removed += 1
  }
  return { freedBytes, removed }
}

interface DiskBudgetDeps {
  log?: (line: string) => void
  now?: () => number
}

/** Keeps what Jarn produces on the disk within each producer's cap. */
export class DiskBudget {
  readonly #producers = new Map<string, DiskProducer>()
  readonly #log: (line: string) => void
  readonly #now: () => number

  constructor({ log = (line) => console.log(line), now = Date.now }: DiskBudgetDeps = {}) {
    this.#log = log
    this.#now = now
  }

  register(producer: DiskProducer): () => void {
    this.#producers.set(producer.name, producer)
    return () => {
      if (this.#producers.get(producer.name) === producer) this.#producers.delete(producer.name)
    }
  }

  names(): string[] {
    return [...this.#producers.keys()]
  }

  /** Never rejects: a failing producer affects only its own result. */
  async run(reason: BudgetReason): Promise<DiskBudgetResult[]> {
    const results: DiskBudgetResult[] = []
    for (const producer of [...this.#producers.values()]) {
      const result = await this.#trim(producer, reason).catch((error): DiskBudgetResult => {
        this.#log(`[jarn-disk] budget ${reason}: ${producer.name} failed (${error})`)
        return { name: producer.name, usedBytes: 0, capBytes: 0, freedBytes: 0, removed: 0 }
      })
      results.push(result)
    }
    return results
  }

  async #trim(producer: DiskProducer, reason: BudgetReason): Promise<DiskBudgetResult> {
    const { name, dir, dirs = [], maxEntries, minAgeMs } = producer
    const capBytes =
      reason === 'low-disk'
        ? (producer.lowDiskCapBytes ?? Math.floor(producer.capBytes / 4))
        : producer.capBytes
    const usedBytes = producer.measure
      ? await producer.measure()
      : await sizeOfAll(dir === undefined ? dirs : [dir, ...dirs])
    let freedBytes = 0
    let removed = 0
    if (producer.prune) {
      if (usedBytes > capBytes)
        freedBytes = Math.max(0, numberOr(await producer.prune({ capBytes, usedBytes, reason }), 0))
    } else if (dir !== undefined) {
      ;({ freedBytes, removed } = await pruneOldest(dir, capBytes, { maxEntries, minAgeMs, now: this.#now }))
    }
    if (freedBytes > 0 || removed > 0) {
      const count = removed > 0 ? ` (${removed} removed)` : ''
      this.#log(`[jarn-disk] budget ${reason}: ${name} freed ${(freedBytes / MB).toFixed(1)} MB${count}`)
    }
    return { name, usedBytes, capBytes, freedBytes, removed }
  }
}
