import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isFinished, isWorkerTask } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'
import { pathsSince } from '../project-copy/moved-home.ts'
import { interruptedCalls, readTaskState } from '../runtime/state-file.ts'
import { type ToolUse, toolUsesOf } from '../worker/turns/messages.ts'

const UNREADABLE = 'The saved checkpoint could not be read. Review the saved result before starting again.'

/** Judges a command that was cut off in this folder. */
export type IsAllowed = (command: string, args: readonly string[], workspace: string) => boolean

/** The calls whose effect reaches no further than the worker's own copy of the project and its simulated iPhone. */
function harmlessCalls({ messages }: WorkerCheckpoint, workspace: string, isAllowed: IsAllowed): Set<string> {
  const isHarmless = ({ name, input }: ToolUse): boolean => {
    if (name !== 'run_command' && name !== 'terminal') return name === 'write_file' || name === 'simulator'
    const args = Array.isArray(input.args) ? input.args.map(String) : []
    return typeof input.command === 'string' && isAllowed(input.command, args, workspace)
  }
  return new Set(
    messages
      .flatMap(toolUsesOf)
      .filter(isHarmless)
      .map(({ id }) => id),
  )
}

/** The user's home folder has another name on a new computer. */
function followMove(task: BackgroundTask, folder: string): void {
  const { workspacePath, workspaceContract } = task
  if (!workspacePath || existsSync(workspacePath)) return
  const now = pathsSince(workspacePath, folder)
  task.workspacePath = now(workspacePath)
  task.projectPath = now(task.projectPath)
  for (const field of ['resultPath', 'reportPath', 'reportProject'] as const)
    if (task[field]) task[field] = now(task[field])
  if (workspaceContract) workspaceContract.source = now(workspaceContract.source)
}

/**
 * Brings a stored record in line with what its task folder holds. Called for each record when the application starts. The
 * workers of a crew wait for each other, so the user need check only what may have had an effect elsewhere.
 */
export function restoreTaskRecovery(
  task: BackgroundTask,
  resourcesFolder: string | undefined,
  isAllowed: IsAllowed = () => false,
): void {
  task.execution = { ...task.execution, mode: 'local-background', recoverable: false }
  if (!resourcesFolder || !isWorkerTask(task)) return
  followMove(task, join(resourcesFolder, task.id))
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
    const cutOff = checkpoint && canResume ? interruptedCalls(checkpoint) : []
    const harmless =
      task.crew && cutOff.length > 0
        ? harmlessCalls(checkpoint!, task.workspacePath ?? '', isAllowed)
        : new Set<string>()
    const calls = cutOff.filter(({ id }) => !harmless.has(id))
    if (calls.length > 0 && !task.recovery?.reconciledAt) {
      task.recovery = { required: true, calls }
      task.outcome = 'uncertain'
    }
  } catch {
    task.error = UNREADABLE
  }
}
