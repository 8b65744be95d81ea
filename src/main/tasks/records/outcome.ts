import { isCommandLineAgent, needsResultCheck } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskOutcome } from '../../../shared/tasks/task.ts'

const UNSURE_SERVICES = ['uncertain', 'read_back', 'needs_reconnect']

/** How far the task's result can be trusted. */
export function outcomeOf(task: BackgroundTask): TaskOutcome | undefined {
  const { status, verification, connectorOutcome = '', applied, kind, workspaceChanges } = task
  const ended = status === 'failed' || status === 'canceled' ? status : undefined
  if (isCommandLineAgent(task)) return ended
  if (needsResultCheck(task)) return 'uncertain'
  if (verification) return 'verified'
  if (status === 'completed' && UNSURE_SERVICES.includes(connectorOutcome)) return 'uncertain'
  if (applied) return 'applied'
  if (ended) return ended
  if (status === 'completed')
    return kind === 'agent-task' && workspaceChanges !== false ? 'proposed' : undefined
  return status === 'paused' ? 'partial' : undefined
}
