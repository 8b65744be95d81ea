/*
 * Measures a search over a generated project, once with ripgrep and once with `nodeSearch`, and
 * returns two figures with their limits. For ripgrep the total time counts; for the search without
 * it, the longest block of the event loop. Both get the same spec and folder, and the folder is
 * removed even when a search fails. The run needs `rg` on the search path.
 */
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Figure } from '../../../../../scripts/figure.ts'
import { ripgrepArgv } from './ripgrep.ts'
import { nodeSearch } from './search-files.ts'
import { typedSearchSpec } from './search-spec.ts'

const FILES = 10_000
const FILES_IN_FOLDER = 100
const LINES = 60

/** Resolves to the time that the work took, and the longest time for which it blocked the event loop. */
async function measure(work: () => Promise<unknown>): Promise<{ totalMs: number; blockMs: number }> {
  let isRunning = true
  let blockMs = 0
  const began = performance.now()
  const watch = (async () => {
    // Each turn of the event loop notes how long it took to come round. Work that doesn't yield
    // shows up as one long gap.
    for (let last = began; isRunning; ) {
      await nextTurn()
      const now = performance.now()
      blockMs = Math.max(blockMs, now - last)
      last = now
    }
  })()
  await work()
  const totalMs = performance.now() - began
  isRunning = false
  // The watcher has one turn pending, so waiting for it includes the last gap.
  await watch
  return { totalMs, blockMs }
}

export default async function measureSearch(): Promise<Figure[]> {
  const root = mkdtempSync(join(tmpdir(), 'jarn-search-'))
  try {
    for (let n = 0; n < FILES; n++) {
      const folder = join(root, `part-${Math.floor(n / FILES_IN_FOLDER)}`)
      // Files 0, 100, 200 and so on each open a new folder, which gives 100 folders of 100 files.
      if (n % FILES_IN_FOLDER === 0) mkdirSync(folder)
      const line = `export const value${n} = compute(input, options)\n`
      writeFileSync(join(folder, `file-${n}.ts`), line.repeat(LINES))
    }
    // The pattern fits ten files, from value9909 to value9999. One hit for each keeps the output
    // far below the line limit, so `nodeSearch` goes through all the files.
    const spec = typedSearchSpec({ pattern: 'value99\\d9 = comp', max: 1 })
    const run = promisify(execFile)
    const withRipgrep = await measure(() => run('rg', ripgrepArgv(spec), { cwd: root }))
    const without = await measure(() => nodeSearch(root, spec))
    return [
      { name: `a search of ${FILES} files with ripgrep`, value: withRipgrep.totalMs, unit: 'ms', limit: 300 },
      {
        name: 'block of the main thread by a search without it',
        value: without.blockMs,
        unit: 'ms',
        limit: 50,
      },
    ]
  } finally {
    rmSync(root, { recursive: true })
  }
}
