import { describeTrigger } from '../../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import type { TimerEntry } from '../../../../shared/daily/timers/entry.ts'
import { spokenWhen, timerName } from '../../../../shared/daily/timers/lines.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const ROWS_MAX = 12
/** All jobs together. */
const RESULTS_CHARS = 4000

interface Saved {
  workspaces: readonly { name: string }[]
  jobs: readonly ScheduledJob[]
  timers: readonly TimerEntry[]
}

function jobRow(job: ScheduledJob, resultChars: number, now: number): string {
  const { name, ask, trigger, paused, confirmed, lastRun, pendingFileAction } = job
  const state = paused ? 'paused' : confirmed ? 'on' : 'waits until the user keeps it'
  const proposal = pendingFileAction && `proposes to ${pendingFileAction.kind} a file`
  const found = lastRun?.summary?.split(/\n+/).join(' / ') ?? 'no result'
  const result = lastRun && `last run ${lastRun.status}: ${ellipsize(found, resultChars)}`
  const facts = [`${describeTrigger(trigger, now)}, ${state}`, `its task: ${ask}`, proposal, result]
  return oneLine(`job "${name}": ${facts.filter(Boolean).join('; ')}`)
}

/** What the user has saved or ordered in Jarn itself, so that the planner knows it as the pages do. */
export function savedRows({ workspaces, jobs, timers }: Saved, now = Date.now()): string[] {
  // The latest job is last in the list, and is the one that the user may want to keep.
  const latest = jobs.slice(-ROWS_MAX)
  return [
    ...workspaces.slice(0, ROWS_MAX).map(({ name }) => `workspace "${name}"`),
    ...latest.map((job) => jobRow(job, Math.floor(RESULTS_CHARS / latest.length), now)),
    ...timers.slice(0, ROWS_MAX).map((timer) => `${timerName(timer)}: ${spokenWhen(timer.dueAt, now)}`),
  ]
}
