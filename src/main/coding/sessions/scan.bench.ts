/*
 * Measures how long a scan takes when one of many large transcripts has grown. It fills a
 * temporary home with copies of one turn, scans once untimed, then times rounds of an append and a
 * rescan and returns the median with its limit. The temporary home is removed even when a scan
 * fails.
 */
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import {
  jsonLines,
  prompt,
  reply,
  toolCall,
  toolResult,
} from '../../desktop/terminals/agent-files/rows.testing.ts'
import { createSessionScan } from './scan.ts'

const SESSIONS = 20
const SESSION_BYTES = 2_500_000
const ROUNDS = 15

/** Rescans 20 sessions with 50 MB of transcripts, of which one has changed, without `ps` and `lsof`. */
export default async function measureSessionScan(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-bench-'))
  const folder = join(home, '.claude', 'projects', '-code-shop')
  mkdirSync(folder, { recursive: true })
  const turn = jsonLines([
    prompt(1, 'Add a cart page'),
    toolCall(2, 'a', 'Read', { file_path: '/code/shop/cart.ts' }),
    toolResult(3, 'a', { toolUseResult: { stdout: 'const total = 0\n'.repeat(500) } }),
    reply(4, 'The cart page is there.'),
  ])
  const files = Array.from({ length: SESSIONS }, (_, index) => join(folder, `session-${index}.jsonl`))
  // Rounds up to whole turns, so no row is cut in the middle.
  for (const file of files) writeFileSync(file, turn.repeat(Math.ceil(SESSION_BYTES / turn.length)))
  try {
    const scan = createSessionScan({
      home,
      processes: {
        readProcTable: async () => null,
        claudeProcesses: async () => null,
        codexHolders: async () => new Map(),
      },
      terminals: async () => [],
      isBlockedPath: () => false,
    })
    // Reads all the transcripts once, so that the rounds time only rescans by the same scan
    // function.
    await scan()
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) {
      // With 15 rounds and 20 files, each round grows a different file. The append stays outside
      // the timing.
      appendFileSync(files[round % SESSIONS]!, turn)
      const start = performance.now()
      await scan()
      times.push(performance.now() - start)
    }
    // Index 7 of the 15 sorted times is the median, which a single slow round hardly moves.
    const value = times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)]!
    return [{ name: 'a rescan of 20 coding sessions, one of them changed', value, unit: 'ms', limit: 100 }]
  } finally {
    rmSync(home, { recursive: true, force: true })
  }
}
