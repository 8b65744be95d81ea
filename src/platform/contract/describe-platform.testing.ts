import { type ChildProcess, execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, describe, it } from 'vitest'
import { checks, type Outcome, quitCheck } from './checks.ts'

/** Longer than any check's timeout, so silence this long means that the application has hung. */
const SILENCE_MS = 90_000

/** What a host is given to start the suite's application. */
interface Run {
  /** The built main process for this host. */
  entry: string
  /** The folder for all files of the run. */
  folder: string
  environment: NodeJS.ProcessEnv
}

/** Starts the suite's application on a host and defines a test for each check. */
export function describePlatform(
  name: string,
  host: 'chromium' | 'electron',
  start: (run: Run) => ChildProcess | Promise<ChildProcess>,
): void {
  describe(name, () => {
    const folder = mkdtempSync(join(tmpdir(), `jarn-${host}-`))
    const report = join(folder, 'report')
    // Inside the project, so that the packages which the build does not bundle resolve.
    const build = join(import.meta.dirname, '../../../out', `contract-${host}-${process.pid}`)
    let outcomes: Outcome[] = []

    beforeAll(async () => {
      execFileSync(
        'electron-vite',
        ['build', '--logLevel', 'warn', '--config', join(import.meta.dirname, 'electron.vite.config.ts')],
        { env: { ...process.env, JARN_OUT: build }, shell: process.platform === 'win32' },
      )
      const child = await start({
        entry: join(build, 'main', `${host}.js`),
        folder,
        environment: {
          ...process.env,
          JARN_USER_DATA: join(folder, 'user-data'),
          JARN_CONTRACT_REPORT: report,
        },
      })
      const exit = once(child, 'exit')
      let running = true
      exit.then(() => {
        running = false
      })
      let lastNews = Date.now()
      while (running && Date.now() - lastNews < SILENCE_MS && outcomes.at(-1)?.name !== quitCheck) {
        await sleep(50)
        const before = outcomes.length
        outcomes = readReport(report)
        if (outcomes.length > before) lastNews = Date.now()
      }
      child.kill()
      await exit
      outcomes = readReport(report)
    })

    afterAll(() => {
      for (const left of [folder, build]) rmSync(left, { recursive: true, force: true, maxRetries: 5 })
    })

    for (const name of [...checks.map((check) => check.name), quitCheck]) {
      it(name, ({ skip }) => {
        const outcome = outcomes.find((line) => line.name === name)
        if (!outcome) throw new Error(`the application ended before this, after: ${outcomes.at(-1)?.name}`)
        if (outcome.skipped) skip(outcome.skipped)
        if (outcome.failure) throw new Error(outcome.failure)
      })
    }
  })
}

function readReport(file: string): Outcome[] {
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
  return lines.slice(0, -1).map((line) => JSON.parse(line))
}
