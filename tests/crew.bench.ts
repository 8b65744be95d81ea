/*
 * Measures two delays of a crew in a project with many files: from the start to three running
 * workers, and from a finished report to the worker that waits for it. The plan is queued
 * beforehand, so no time goes into thinking it up. The workers run a script that does not end by
 * itself, which keeps the count of running ones steady while it is polled.
 */
import { mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Figure } from '../scripts/figure.ts'
import { createRepository } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { CrewStartResult } from '../src/shared/crews/controls.ts'
import type { CrewRun } from '../src/shared/crews/crew.ts'
import { inBenchWorld } from './bench-world.testing.ts'

const FILES = 10_000
const FOLDERS = 100
const POLL_MS = 10
/** Runs until the crew is stopped. */
const WAIT = 'setInterval(() => {}, 1000)'

const spec = (id: string, more: object = {}) => ({
  id,
  label: id,
  role: 'other',
  surfaces: [],
  goal: 'run node wait.js',
  doneWhen: 'It is done.',
  ...more,
})
/**
 * Three workers need nothing and can start at once. The consumer waits for the producer's
 * report.md, so it is the fourth to run.
 */
const WORKERS = [
  spec('producer', { produces: ['report.md'] }),
  ...['second', 'third'].map((id) => spec(id)),
  spec('consumer', { needs: ['producer:report.md'] }),
]

export default async function measureCrew(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-crew-'))
  const text = 'A line of a source file.\n'.repeat(100)
  // Spreads the files evenly, 100 to a folder. File 250 becomes 50/250.ts.
  const names = Array.from({ length: FILES }, (_, at) => [`${at % FOLDERS}/${at}.ts`, text])
  const { root } = createRepository(home, 'shop', { ...Object.fromEntries(names), 'wait.js': WAIT })
  try {
    return await inBenchWorld(async ({ person, model }) => {
      const inIsland = (script: string) => person.call('runInPage', { page: 'island.html', script })
      const running = async () =>
        ((await inIsland('jarnIsland.crewList()')) as CrewRun[])[0]!.workers.filter(
          ({ state }) => state === 'running',
        ).length
      const untilRunning = async (count: number) => {
        // The pause between two looks adds a little to both figures, so it is kept short against
        // their limits.
        while ((await running()) < count) await sleep(POLL_MS)
        return performance.now()
      }
      model.queue({ kind: 'crew_plan', calls: [{ name: 'crew_plan', input: { workers: WORKERS } }] })
      const input = { projectPath: root, goal: 'Do it all', source: 'phrase' }
      const began = performance.now()
      const started = (await inIsland(`jarnIsland.crewStart(${JSON.stringify(input)})`)) as CrewStartResult
      if (!started.ok) throw new Error(started.line)
      const threeRun = await untilRunning(3)
      const report = join(started.crew.artifactsRoot!, 'producer/report.md')
      // Written under another name first, so that the report appears complete in one step, and the
      // clock starts right before it.
      writeFileSync(`${report}.tmp`, 'All is well.')
      const renamed = performance.now()
      renameSync(`${report}.tmp`, report)
      // The first three are still running, so a count of four means that the consumer has started.
      const consumerRuns = await untilRunning(4)
      return [
        {
          name: `From the ask, planned at once, to three running workers, with ${FILES} files`,
          value: threeRun - began,
          unit: 'ms',
          limit: 4000,
        },
        {
          name: 'From the renamed file to the worker that needs it',
          value: consumerRuns - renamed,
          unit: 'ms',
          limit: 1000,
        },
      ]
    })
  } finally {
    rmSync(home, { recursive: true })
  }
}
