/*
 * Reads and writes the jobs as a stored list and repairs what it reads. Rows pass through jobOf,
 * which drops those it cannot use and fills in missing fields, while writing passes the jobs on
 * unchanged.
 */
import { taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import type { JobRun, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { asObject } from '../../../shared/util/json.ts'
import { listOf, objectsOf } from '../../../shared/util/present.ts'
import type { WriteResult } from '../../storage/durable-file.ts'
import { StoredList } from '../../storage/stored-list.ts'

/** Returns the stored job with defaults for what an older file lacks. */
function jobOf(row: Partial<ScheduledJob>): ScheduledJob[] {
  const { id, ask, trigger, runs } = row
  const isWhole =
    trigger?.kind === 'folder' || (trigger?.kind === 'clock' && asObject(trigger.schedule) !== null)
  // A row without a text id, a task or a usable trigger cannot run. The empty list makes flatMap
  // leave it out.
  if (typeof id !== 'string' || typeof ask !== 'string' || !isWhole) return []
  const createdAt = row.createdAt ?? new Date().toISOString()
  const defaults = { failures: 0, paused: false, dryRunDone: false, confirmed: false, askFirst: false }
  // Order matters: stored fields override the defaults, and the checked ones come last. A missing
  // runs becomes an empty list.
  return [
    {
      name: taskDisplayTitle(ask),
      createdAt,
      updatedAt: createdAt,
      ...defaults,
      ...row,
      id,
      ask,
      trigger,
      runs: listOf(runs).filter((run) => asObject(run)) as JobRun[],
    },
  ]
}

/** The file of the jobs: a JSON list. */
export class JobFile {
  readonly #file: StoredList

  constructor(path: string) {
    this.#file = new StoredList(path, 'jobs')
  }

  read = (): ScheduledJob[] => objectsOf(this.#file.read()).flatMap(jobOf)
  write = (jobs: readonly ScheduledJob[]): WriteResult => this.#file.write(jobs)
  close = (): void => this.#file.close()
}
