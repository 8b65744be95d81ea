import { randomUUID } from 'node:crypto'
import type { JobRun, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { tablesToLines } from '../../../shared/speech/markdown.ts'
import { toPlainText } from '../../../shared/speech/plain-text.ts'
import { type TaskStanding, taskStanding } from '../../../shared/tasks/standing.ts'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { withoutProposals } from './folders/file-changes.ts'
import { jobRunGoal, type RunContext } from './run-goal.ts'

const SUMMARY_CHARS = 2000
const MAX_RUNS = 20
const GONE = 'Jarn was closed before it finished'

export function runInput(job: ScheduledJob, context: RunContext): BackgroundTaskStartInput {
  const { id, name, ask, surface, isPlanned } = job
  return {
    kind: 'agent-task',
    projectPath: '',
    goal: jobRunGoal(job, context),
    // The planner may have written what the job does.
    said: isPlanned ? [] : [ask],
    title: name,
    trigger: 'job',
    job: { id, ...(context.dryRun && { isTrial: true }) },
    ...(surface && { surface }),
    ...(context.file && { sources: [{ path: context.file }] }),
  }
}

/** Adds a run to the job. Returns the runs that the job no longer keeps. */
export function addRun(
  job: ScheduledJob,
  fields: Omit<JobRun, 'id' | 'startedAt'>,
): { run: JobRun; dropped: JobRun[] } {
  const run = { id: randomUUID(), startedAt: new Date().toISOString(), ...fields }
  job.runs.push(run)
  job.lastRun = { ...run }
  return { run, dropped: job.runs.splice(0, job.runs.length - MAX_RUNS) }
}

const ENDS: Readonly<Record<TaskStanding, JobRun['status'] | null>> = {
  queued: null,
  running: null,
  asks: null,
  paused: null,
  unapplied: 'completed',
  applied: 'completed',
  done: 'completed',
  'to be checked': 'completed',
  'partly done': 'completed',
  failed: 'failed',
  stopped: 'canceled',
}

export interface RunEnd {
  status: JobRun['status']
  /** What the run says of itself. */
  text: string
  /** Why it failed. */
  why: string
}

/** Returns null while the task has not ended. A task that is no longer listed has failed. */
export function endOf(task: BackgroundTask | undefined): RunEnd | null {
  if (!task) return { status: 'failed', text: GONE, why: GONE }
  const ended = isFinished(task) && ENDS[taskStanding(task)]
  if (!ended) return null
  const written = toPlainText(tablesToLines(withoutProposals(task.summary)))
  // A notification shows only the first lines.
  const text = written.replace(/\n+/g, '\n')
  return {
    status: ended,
    text,
    why: ended === 'canceled' ? 'it was stopped' : task.error || text,
  }
}

export function endRun(job: ScheduledJob, run: JobRun, { status, text }: RunEnd): void {
  Object.assign(run, {
    status,
    endedAt: new Date().toISOString(),
    summary: ellipsize(text, SUMMARY_CHARS),
  })
  if (job.lastRun?.id === run.id) job.lastRun = { ...run }
  job.updatedAt = run.endedAt!
}
