/*
 * Tests the disk budget on real files in a temporary folder that each test gets anew. File times
 * are set into the past, because removal goes by modification time and spares entries younger than
 * a minute. Sizes of a few bytes make the caps easy to check by hand, and the collected log lines
 * show what a pass reported.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { DiskBudget, type DiskProducer, MB, pruneOldest } from './disk-budget.ts'

let folder: string
const log: string[] = []
const budget = () => new DiskBudget({ log: (line) => log.push(line) })

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-budget-'))
  log.length = 0
})
afterEach(() => rmSync(folder, { recursive: true }))

function fill(entries: { name: string; bytes: number; ageMinutes: number }[]): void {
  for (const { name, bytes, ageMinutes } of entries) {
    const path = join(folder, name)
    mkdirSync(join(path, '..'), { recursive: true })
    writeFileSync(path, Buffer.alloc(bytes))
    const at = Date.now() / 1000 - ageMinutes * 60
    utimesSync(path, at, at)
    // Creating the file refreshed its folder's own time, and pruning compares the times of direct
    // entries, so the folder must be aged too.
    if (name.includes('/')) utimesSync(join(path, '..'), at, at)
  }
}

it('removes the oldest entries, including whole folders, until the cap is met', async () => {
  fill([
    { name: 'young', bytes: 50, ageMinutes: 0 },
    { name: 'middle', bytes: 50, ageMinutes: 20 },
    { name: 'oldest/part', bytes: 50, ageMinutes: 30 },
    { name: 'newer', bytes: 50, ageMinutes: 10 },
  ])
  // Of 200 bytes, removing 'oldest' leaves 150 and removing 'middle' leaves 100, which meets the
  // cap exactly.
  expect(await pruneOldest(folder, 100)).toEqual({ freedBytes: 100, removed: 2 })
  expect(readdirSync(folder).sort()).toEqual(['newer', 'young'])
  // What was just written stays, whatever the cap.
  expect(await pruneOldest(folder, 0)).toEqual({ freedBytes: 50, removed: 1 })
  expect(readdirSync(folder)).toEqual(['young'])
  expect(await pruneOldest(join(folder, 'missing'), 0)).toEqual({ freedBytes: 0, removed: 0 })
})

it('limits a folder’s number of entries', async () => {
  // Ages run from 200 down to 80 minutes, so trace-0 is the oldest. The 121 bytes are far below
  // the byte cap; only the count forces a removal.
  fill(Array.from({ length: 121 }, (_, i) => ({ name: `trace-${i}`, bytes: 1, ageMinutes: 200 - i })))
  expect(await pruneOldest(folder, 1000, { maxEntries: 120 })).toEqual({ freedBytes: 1, removed: 1 })
  expect(readdirSync(folder)).not.toContain('trace-0')
})

it('applies each producer’s current cap, and continues after one fails', async () => {
  const asked: unknown[] = []
  const own: DiskProducer = {
    name: 'own',
    capBytes: 150,
    measure: () => 100 + MB,
    prune: (over) => {
      asked.push(over)
      return MB
    },
  }
  const under = budget()
  under.register({ name: 'own', capBytes: 1 })
  const stale = under.register({ ...own })
  under.register(own)
  // The copy has already been replaced by another object, so its unregister function must leave
  // the current producer alone.
  stale()
  under.register({
    name: 'broken',
    capBytes: 1,
    measure: () => {
      throw new Error('no')
    },
  })
  fill([{ name: 'a', bytes: 30, ageMinutes: 5 }])
  under.register({ name: 'aged', dir: folder, capBytes: 1000, lowDiskCapBytes: 10 })
  expect(under.names()).toEqual(['own', 'broken', 'aged'])

  // A quarter of 150 is 37.5, rounded down to 37, while 'aged' brings its own low cap of 10.
  expect(await under.run('low-disk')).toEqual([
    { name: 'own', usedBytes: 100 + MB, capBytes: 37, freedBytes: MB, removed: 0 },
    { name: 'broken', usedBytes: 0, capBytes: 0, freedBytes: 0, removed: 0 },
    { name: 'aged', usedBytes: 30, capBytes: 10, freedBytes: 30, removed: 1 },
  ])
  expect((await under.run('launch')).map((result) => result.capBytes)).toEqual([150, 0, 1000])
  expect(asked[0]).toEqual({ capBytes: 37, usedBytes: 100 + MB, reason: 'low-disk' })
  expect(log).toContain('[jarn-disk] budget low-disk: own freed 1.0 MB')
  // Thirty bytes round to 0.0 MB, but the removal is still logged.
  expect(log).toContain('[jarn-disk] budget low-disk: aged freed 0.0 MB (1 removed)')
})
