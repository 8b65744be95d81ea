import { describeTrigger } from '../../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import type { TimerEntry } from '../../../../shared/daily/timers/entry.ts'
import { spokenWhen, timerName } from '../../../../shared/daily/timers/lines.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const ROWS_MAX = 12
const RESULT_CHARS = 160

interface Saved {
  workspaces: readonly { name: string }[]
  jobs: readonly ScheduledJob[]
  timers: readonly TimerEntry[]
}

function jobRow({ name, trigger, paused, confirmed, lastRun, pendingFileAction }: ScheduledJob, now: number) {
  const state = paused ? 'paused' : confirmed ? 'on' : 'waits until the user keeps it'
  const result = lastRun && `last run ${lastRun.status}: ${lastRun.summary ?? 'no result'}`
  const proposal = pendingFileAction && `proposes to ${pendingFileAction.kind} a file`
  const facts = [`${describeTrigger(trigger, now)}, ${state}`, result, proposal].filter(Boolean).join('; ')
  return `job "${name}": ${cutCharsSafe(oneLine(facts), RESULT_CHARS)}`
}

/** What the user has saved or ordered in Jarn itself, so that the planner knows it as the pages do. */
export function savedRows({ workspaces, jobs, timers }: Saved, now = Date.now()): string[] {
  return [
    ...workspaces.slice(0, ROWS_MAX).map(({ name }) => `workspace "${name}"`),
    // The latest job is last in the list, and is the one that the user may want to keep.
    ...jobs.slice(-ROWS_MAX).map((job) => jobRow(job, now)),
    ...timers.slice(0, ROWS_MAX).map((timer) => `${timerName(timer)}: ${spokenWhen(timer.dueAt, now)}`),
  ]
}
