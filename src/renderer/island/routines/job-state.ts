/*
 * Turns a job's record into one line, with what its last run found and the one step it waits for,
 * where there are any. The checks run from most to least pressing and the first match returns, so
 * their order is the rule: a waiting file action, a pause, a current run, the trial, and then the
 * normal schedule.
 */
import { describeWhen } from '../../../shared/daily/job-wording.ts'
import type { JobStep } from '../../../shared/daily/routines.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { pathTail } from '../../../shared/speech/code-tokens.ts'
import { capitalised } from '../../../shared/util/words.ts'

interface JobState {
  line: string
  /** What the last run found. */
  found?: string
  /** What the job waits for the user to do. */
  step?: { step: JobStep; label: string }
}

/** How a job stands, in a few words. */
export function jobState(job: ScheduledJob, now: number): JobState {
  const { paused, pausedReason, confirmed, dryRunDone, lastRun, nextRun, pendingFileAction, trigger } = job
  if (pendingFileAction) {
    const { kind, from, to } = pendingFileAction
    // A rename shows just the new name, while any other kind shows the full destination.
    const target = kind === 'rename' ? pathTail(to) : to
    return {
      line: `Wants to ${kind} ${pathTail(from)} to ${target}`,
      step: { step: 'apply', label: capitalised(kind) },
    }
  }
  // A paused job offers no step and hides its last result, even if a run is still under way.
  if (paused) return { line: pausedReason === 'failures' ? 'Paused after it failed' : 'Paused' }
  if (lastRun?.status === 'running')
    return { line: lastRun.dryRun ? 'Trial run, which changes nothing…' : 'Running…' }
  const result = lastRun?.summary ? { found: lastRun.summary } : {}
  // This must come before the next check, which would otherwise offer to keep a job whose trial
  // failed.
  if (!confirmed && dryRunDone && lastRun?.status === 'failed')
    return { line: 'The trial run didn’t work', step: { step: 'run', label: 'Try again' }, ...result }
  if (!confirmed)
    return dryRunDone
      ? {
          line: 'Tried once. Keep it, and it runs by itself.',
          step: { step: 'confirm', label: 'Keep' },
          ...result,
        }
      : { line: 'Not tried yet', step: { step: 'run', label: 'Try it' } }
  // Only confirmed jobs get this far. A known next run is preferred over naming the watched
  // folder.
  if (nextRun) return { line: `Next run ${describeWhen(Date.parse(nextRun), now)}`, ...result }
  if (trigger.kind === 'folder') return { line: `Watches ${trigger.folder}`, ...result }
  return { line: 'On', ...result }
}
