import { type TaskStanding, taskStanding } from '../../../shared/tasks/standing.ts'
import { isCommandLineAgent } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskOutcome } from '../../../shared/tasks/task.ts'

const OUTCOMES: Partial<Record<TaskStanding, TaskOutcome>> = {
  'to be checked': 'uncertain',
  unapplied: 'proposed',
  applied: 'applied',
  'partly done': 'partial',
  paused: 'partial',
  failed: 'failed',
  stopped: 'canceled',
}

/** How far the task's result can be trusted, as the record stores it. */
export function outcomeOf(task: BackgroundTask): TaskOutcome | undefined {
  const { outcome: _earlier, ...facts } = task
  const standing = taskStanding(facts)
  // A coding agent works in the project itself.
  if (isCommandLineAgent(task))
    return standing === 'failed' || standing === 'stopped' ? OUTCOMES[standing] : undefined
  const isSettled = standing === 'applied' || standing === 'done'
  return task.verification && isSettled ? 'verified' : OUTCOMES[standing]
}
