/*
 * Measures durable writes against a plain write, flush and rename of the same bytes, for 4 KB and
 * 1024 KB. For each size `compare` times the two sides in turns, first for DurableFile and then
 * for the asynchronous atomic writer, and the medians become four figures. All files are in one
 * temporary folder, which is removed even when a write fails.
 */
import { closeSync, fsyncSync, mkdtempSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { open, rename } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Figure } from '../../../scripts/figure.ts'
import { writeFileAtomic } from './atomic-files.ts'
import { DurableFile } from './durable-file.ts'

const ROUNDS = 300
const WARM_UP_ROUNDS = 30

function writePlainly(path: string, data: Uint8Array): void {
  const temp = `${path}.new`
  const file = openSync(temp, 'w', 0o600)
  writeSync(file, data)
  // Flushes before the rename, so that the final name doesn't stand for content that has not
  // reached the disk.
  fsyncSync(file)
  closeSync(file)
  renameSync(temp, path)
}

async function writePlainlyAsync(path: string, data: Uint8Array): Promise<void> {
  const temp = `${path}.new`
  const file = await open(temp, 'w', 0o600)
  await file.write(data)
  await file.sync()
  await file.close()
  await rename(temp, path)
}

/** Returns the medians in milliseconds. The two alternate, so that a busy disk slows both. */
async function compare(ours: () => unknown, plain: () => unknown): Promise<{ ours: number; plain: number }> {
  const times = { ours: [] as number[], plain: [] as number[] }
  const time = async (work: () => unknown, into: number[]) => {
    const start = performance.now()
    await work()
    into.push(performance.now() - start)
    await nextTurn()
  }
  for (let round = 0; round < ROUNDS; round++) {
    // The side that goes first changes each round, so neither always follows the other's disk
    // work.
    const first = round % 2 === 0
    await time(first ? ours : plain, first ? times.ours : times.plain)
    await time(first ? plain : ours, first ? times.plain : times.ours)
  }
  // Of 300 times the first 30 are dropped; index 270 >> 1 = 135 of the sorted rest is the upper of
  // the two middle ones.
  const median = (of: number[]) =>
    of.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)[(ROUNDS - WARM_UP_ROUNDS) >> 1]!
  return { ours: median(times.ours), plain: median(times.plain) }
}

export default async function measureDurableFiles(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-durable-'))
  const path = join(folder, 'ours.json')
  const plainPath = join(folder, 'plain.json')
  const figures: Figure[] = []
  try {
    for (const kilobytes of [4, 1024]) {
      const data = Buffer.alloc(kilobytes * 1024, 'jarn ')
      const file = new DurableFile(path, { store: 'bench' })
      const sync = await compare(
        () => {
          // A refused write returns instead of throwing, and would otherwise be timed like a saved
          // one. A successful one also writes the second copy, for which the plain side has no
          // counterpart.
          if (!file.write(data).ok) throw new Error('The disk refused a write')
        },
        () => writePlainly(plainPath, data),
      )
      const async = await compare(
        () => writeFileAtomic(path, data),
        () => writePlainlyAsync(plainPath, data),
      )
      const kinds = { 'Durable write': sync, 'Asynchronous durable write': async }
      for (const [kind, { ours, plain }] of Object.entries(kinds)) {
        // The limit follows the speed of the disk in the same run: a plain median of 0.42 ms gives
        // 0.63 ms.
        figures.push({
          name: `${kind} of ${kilobytes} KB`,
          value: ours,
          unit: 'ms',
          against: { name: 'write, flush and rename', value: plain },
          limit: Number((1.5 * plain).toPrecision(3)),
        })
      }
    }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
  return figures
}
