import { readFileSync } from 'node:fs'
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import type { JobRun, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'
import { moveAside } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'
import { DurableFile } from '../../storage/durable-file.ts'

/** Returns the stored job with defaults for what an older file lacks. */
function jobOf(row: Partial<ScheduledJob>): ScheduledJob[] {
  const { id, ask, trigger, runs } = row
  const isWhole =
    trigger?.kind === 'folder' || (trigger?.kind === 'clock' && asObject(trigger.schedule) !== null)
  if (typeof id !== 'string' || typeof ask !== 'string' || !isWhole) return []
  const createdAt = row.createdAt ?? new Date().toISOString()
  const defaults = { failures: 0, paused: false, dryRunDone: false, confirmed: false, askFirst: false }
  return [
    {
      ...{ name: taskDisplayTitle(ask), createdAt, updatedAt: createdAt, ...defaults, ...row },
      ...{ id, ask, trigger, runs: listOf(runs).filter((run) => asObject(run)) as JobRun[] },
    },
  ]
}

/** The file of the jobs: a JSON list. One that cannot be read is moved aside, never overwritten. */
export class JobFile {
  readonly #file: DurableFile

  constructor(path: string) {
    this.#file = new DurableFile(path, { store: 'jobs' })
  }

  read(): ScheduledJob[] {
    const { path } = this.#file
    try {
      const stored: unknown = JSON.parse(readFileSync(path, 'utf8'))
      if (!Array.isArray(stored)) throw new Error('it holds no list')
      return objectsOf(stored).flatMap(jobOf)
    } catch (error) {
      if (errorCode(error) === 'ENOENT') return []
      console.warn(`[jarn-jobs] jobs.json could not be read (${messageOf(error)}); starting with no jobs.`)
      try {
        moveAside(path)
      } catch {
        // Nothing is written for the rest of this run.
        this.#file.dispose()
      }
      return []
    }
  }

  write(jobs: readonly ScheduledJob[]): void {
    this.#file.write(JSON.stringify(jobs))
  }

  close(): void {
    this.#file.flush()
    this.#file.dispose()
  }
}
