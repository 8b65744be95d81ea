import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isFinished, isWorkerTask } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { interruptedCalls, readTaskState } from '../runtime/state-file.ts'

const UNREADABLE = 'The saved checkpoint could not be read. Review the saved result before starting again.'

/** Brings a stored record in line with what its task folder holds. Called for each record when the application starts. */
export function restoreTaskRecovery(task: BackgroundTask, resourcesFolder: string | undefined): void {
  task.execution = { ...task.execution, mode: 'local-background', recoverable: false }
  if (!resourcesFolder || !isWorkerTask(task)) return
  if (task.workspacePath) task.resultPath ??= task.workspacePath
  try {
    const state = readTaskState(join(resourcesFolder, task.id))
    if (!state) return
    const { workspace, checkpoint } = state
    if (workspace) {
      task.execution.recoverable = existsSync(workspace.path)
      task.resultPath ??= workspace.path
      task.workspacePath ??= workspace.path
      task.workspaceBase ??= workspace.base
    }
    // Nobody resumes a task that is completed or canceled.
    const canResume = !isFinished(task) || task.status === 'failed'
    const calls = checkpoint && canResume ? interruptedCalls(checkpoint) : []
    if (calls.length > 0 && !task.recovery?.reconciledAt) {
      task.recovery = { required: true, calls }
      task.outcome = 'uncertain'
    }
  } catch {
    task.error = UNREADABLE
  }
}
