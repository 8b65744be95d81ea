/*
 * Times `classifyShell` on 1,000 ordinary lines and on twenty costly ones, of which the slowest
 * counts, and returns both figures with their limits.
 */
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import { createCommandPolicy } from './policy.ts'

const LINES = [
  'ls -la | grep src',
  'git status && git diff --stat',
  'rm -rf node_modules && npm install',
  'ssh box "ps aux | head"',
  'find . -name "*.ts" | xargs wc -l > counts.txt',
]
/**
 * Each piece is repeated to about 9,900 and 100,000 characters. `repeat` drops a fraction: the
 * eight characters of the last piece fit 1237.5 times into 9,900, which gives 1237 copies.
 */
const HOSTILE_PIECES = ['$(', '(', 'a ', 'rm x;', '"', 'a/', '{,', '<<a\n', '.', 'cat ~/*;']

export default async function measurePolicy(): Promise<Figure[]> {
  const home = join(tmpdir(), 'jarn-policy-home')
  const { classifyShell } = createCommandPolicy({
    os: { name: 'darwin', homeFolder: home, temporaryRoots: [] },
    env: {},
    blockedFolders: () => [join(home, 'Private')],
  })

  /** The best of three rounds. */
  function timeMs(lines: string[]): number {
    const rounds = [0, 1, 2].map(() => {
      const began = performance.now()
      for (const line of lines) classifyShell(line, { workspace: join(home, 'project') })
      return performance.now() - began
    })
    // Other work on the machine can only add time, so the fastest round comes closest to the real
    // cost.
    return Math.min(...rounds)
  }

  // A line of 100 KB is not walked, so the longest line that is walked is measured too.
  const hostile = HOSTILE_PIECES.flatMap((piece) =>
    [9900, 100_000].map((size) => `cat ${piece.repeat(size / piece.length)}`),
  )
  // The remainder cycles through the five lines, so a round judges each of them 200 times.
  const ordinary = Array.from({ length: 1000 }, (_, index) => LINES[index % LINES.length]!)
  return [
    { name: '1,000 command lines judged', value: timeMs(ordinary), unit: 'ms', limit: 200 },
    {
      name: 'the slowest hostile command line',
      value: Math.max(...hostile.map((line) => timeMs([line]))),
      unit: 'ms',
      limit: 50,
    },
  ]
}
