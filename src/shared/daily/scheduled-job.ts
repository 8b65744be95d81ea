import type { ProposedGrant, StandingGrant } from '../loop/standing-grant.ts'
import type { JobTrigger } from './job-wording.ts'

/** 1 suggests, 2 asks first, 3 runs and reports, 4 runs without a notice that interrupts. */
export type TrustRung = 1 | 2 | 3 | 4

export interface JobRun {
  id: string
  /** The background task that does the work. A reminder has none. */
  taskId?: string
  status: 'running' | 'completed' | 'failed' | 'canceled'
  startedAt: string
  endedAt?: string
  /** A trial run changes nothing. */
  dryRun: boolean
  /** The file that started a run of a folder job. */
  file?: string
  /** What the run found, once it has ended. */
  summary?: string
}

/** A change of the user's file that a run proposed. It waits for the user's yes. */
export interface PendingFileAction {
  kind: 'rename' | 'move'
  from: string
  to: string
  at: string
  runId: string
}

/** An ask that runs by itself, on a clock or for each new file in a folder. Times are ISO 8601 texts. */
export interface ScheduledJob {
  id: string
  name: string
  /** What the job does, in the user's words. */
  ask: string
  trigger: JobTrigger
  createdAt: string
  updatedAt: string
  /** The account that made it. */
  ownerScope?: string
  /** Oldest first. */
  runs: JobRun[]
  lastRun?: JobRun
  /** Failed runs since the last success. */
  failures: number
  paused: boolean
  pausedReason?: 'user' | 'failures'
  /** The trial run has ended. */
  dryRunDone: boolean
  /** The user kept the job. Only a kept job runs by itself. */
  confirmed: boolean
  askFirst: boolean
  trustRung?: TrustRung
  /** What its runs may write without a question, oldest first. */
  standingGrants?: StandingGrant[]
  /** What a run has written with the user's yes, and could write without one from now on. */
  offeredGrant?: ProposedGrant
  /** When it last went live. */
  armedAt?: string
  nextRun?: string
  /** The time for which a run is being started. A Jarn that ends before it has started starts it the next time. */
  startingFor?: string
  /** Why the user got the latest notice. */
  lastRunWhy?: string
  surface?: 'desk'
  /** The planner wrote the ask, which may repeat what it has read. */
  isPlanned?: true
  /** The routine preset from which the job was made, once its ask is another one. */
  presetId?: string
  /** Keys of the files in the folder that need no run. */
  seen?: string[]
  pendingFileAction?: PendingFileAction
  /** Earlier proposals, for when several files landed. The last of them comes next. */
  olderFileActions?: PendingFileAction[]
}

const REMINDER_RE = /^remind me\b/i

/** A reminder needs no background task: it is only told. */
export const isReminderJob = ({ ask }: Pick<ScheduledJob, 'ask'>): boolean => REMINDER_RE.test(ask)

export interface JobDraft {
  ask: string
  trigger: JobTrigger
  askFirst?: boolean
  surface?: 'desk'
  isPlanned?: true
  /** The id of the job that gets this time and task, in place of a new job. */
  changes?: string
}

export type JobRefKind = 'pause' | 'resume' | 'delete' | 'confirm' | 'run' | 'apply'

/** What a plan can do with a job that there is. "keep" lets it run by itself. */
export const JOB_CHANGES = ['keep', 'pause', 'resume', 'run', 'delete'] as const
export type JobChange = (typeof JOB_CHANGES)[number]

/** "allow" accepts the approval that is offered, and "ask" takes all approvals of the job back. */
export type JobAct = JobRefKind | 'allow' | 'ask'

interface JobDeletion {
  /** For a deletion: what the job's runs have found goes too. */
  withResults?: boolean
}

export type JobCommand =
  | { kind: 'create'; draft: JobDraft }
  | { kind: 'list' }
  /** `ref` has the words that name the job. Without any, the job that was spoken of last is meant. */
  | ({ kind: JobRefKind; ref: string } & JobDeletion)
  | ({ kind: JobAct; jobId: string } & JobDeletion)

export interface JobCommandResult {
  /** The command did what was asked. */
  ok: boolean
  /** False when the text is no command about a job; it then goes on as an ordinary ask. */
  handled: boolean
  /** What to tell the user. */
  line: string
  job?: ScheduledJob
  jobs?: ScheduledJob[]
}

export interface TrustRungRequest {
  jobId: string
  rung: TrustRung
  paused?: boolean
}
