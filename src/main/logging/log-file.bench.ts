import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Figure } from '../../../scripts/figure.ts'
import { LogFile } from './log-file.ts'
import { createLogWriter } from './log-writer.ts'

const LINES = 100_000
const LINE_LENGTH = 200
/** The number of lines that a burst writes in one tick. */
const LINES_A_TURN = 100
/** Several runs, because another process may cause the longest wait of a single one. */
const RUNS = 3

const TEXT =
  '[jarn-desktop] window 12 of /Applications/Notes.app moved, api_key=4f9a1c, frame 1440x900 at 0,25, waiting '

/** The longest time for which nothing else could run on the main thread while the log took all lines. */
async function longestBlock(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-log-'))
  try {
    const file = new LogFile({ path: join(folder, 'a.log'), complain: (line) => console.error(line) })
    const write = createLogWriter({ file, scrubDiagLine: (text) => text })
    let longest = 0
    let turn = performance.now()
    const endTurn = async () => {
      await nextTurn()
      const now = performance.now()
      longest = Math.max(longest, now - turn)
      turn = now
    }
    for (let line = 0; line < LINES; line++) {
      write('main', 'log', `${TEXT}${line} `.padEnd(LINE_LENGTH, 'and on'))
      if (line % LINES_A_TURN === 0) await endTurn()
    }
    // Pending writes count too.
    for (let wait = 0; wait < 100; wait++) await endTurn()
    file.flush()
    const written = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))
    const count = written.join('').split('api_key=[redacted]').length - 1
    if (written.length < 2 || count !== LINES) throw new Error(`${count} lines in ${written.length} files`)
    return longest
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

export default async function measureLog(): Promise<Figure[]> {
  const runs: number[] = []
  for (let run = 0; run < RUNS; run++) runs.push(await longestBlock())
  const value = Math.min(...runs)
  return [{ name: 'The main thread blocked by 100,000 log lines', value, unit: 'ms', limit: 20 }]
}
