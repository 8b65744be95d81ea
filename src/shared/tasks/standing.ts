import { awaitsPaste } from './states.ts'
import type { BackgroundTask, BackgroundTaskStatus } from './task.ts'

/** How a task stands, for everything that shows it or speaks of it. */
export type TaskStanding =
  | 'queued'
  | 'running'
  | 'asks'
  | 'paused'
  /** It has ended, and its changes are only in its private copy. */
  | 'unapplied'
  | 'applied'
  | 'done'
  | 'partly done'
  | 'failed'
  | 'stopped'
  /** A step was cut off, or a change at a service not confirmed. */
  | 'to be checked'

/** The fields of a task's record that this depends on. */
export interface StandingFacts {
  status: BackgroundTaskStatus
  outcome?: string
  success?: BackgroundTask['success']
  applied?: boolean
  workspaceChanges?: boolean
  workspacePath?: string
  connectorOutcome?: string
  failedCheck?: string
  verification?: object
  recovery?: { required?: boolean }
  surface?: string
  crew?: object
}

const UNSURE_SERVICES = ['uncertain', 'read_back', 'needs_reconnect']

/** A crew applies the changes of its workers, and a task without a project has nothing to apply them to. */
const holdsChanges = ({ workspaceChanges, workspacePath, surface, crew }: StandingFacts): boolean =>
  !crew && (workspaceChanges ?? (workspacePath !== undefined && !surface))

/** Whether a task that has ended reached less than its goal. */
export const fellShort = ({ failedCheck, success, outcome }: StandingFacts): boolean =>
  Boolean(failedCheck || success) || outcome === 'partial' || outcome === 'failed'

export function taskStanding(task: StandingFacts): TaskStanding {
  const { status, applied, verification, connectorOutcome = '', success, outcome } = task
  if (task.recovery?.required) return 'to be checked'
  switch (status) {
    case 'waiting_for_input':
      return 'asks'
    case 'failed':
      return applied ? 'applied' : 'failed'
    case 'canceled':
      return applied ? 'applied' : 'stopped'
    case 'completed':
      if (!verification && UNSURE_SERVICES.includes(connectorOutcome)) return 'to be checked'
      if (applied) return 'applied'
      if (holdsChanges(task)) return 'unapplied'
      if (success === 'failed' || outcome === 'failed') return 'failed'
      return fellShort(task) ? 'partly done' : 'done'
    default:
      return status
  }
}

const STANDING_CLAUSE: Readonly<Record<TaskStanding, string>> = {
  queued: 'waits for its turn',
  running: 'is at work',
  asks: 'waits for an answer of the user',
  paused: 'is paused',
  unapplied: "has ended, but its changes are not in the user's project: the user has not applied them",
  applied: "has ended, and its changes are in the user's project",
  done: 'is done',
  'partly done': 'has ended with only a part done',
  failed: 'has ended without success',
  stopped: 'was stopped by the user',
  'to be checked': 'has ended, but the user must check whether its last change went through',
}

/** The same as a clause about the task, for a model, which would otherwise paste a result that still waits a second time. */
export function standingClause(task: StandingFacts & Pick<BackgroundTask, 'deliver' | 'delivered'>): string {
  const clause = STANDING_CLAUSE[taskStanding(task)]
  return awaitsPaste(task)
    ? `${clause}, and its result is not in ${task.deliver!.display} yet: Jarn pastes it there by itself once the user pauses, unless this work is stopped`
    : clause
}
