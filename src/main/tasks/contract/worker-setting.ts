import type { PolicyContext } from '../../safety/commands/context.ts'
import type { CrewHooks } from './crew-hooks.ts'
import type { RemoteMachines } from './remote-machines.ts'
import type { ToolCall, WorkerTools } from './worker-tool.ts'

/** Runs one program as a process of the task, without a shell. */
export type RunTaskCommand = (
  command: string,
  args: readonly string[],
  options: {
    signal: AbortSignal
    /** The tool has judged the command itself. */
    approved?: boolean
    describeRun?: ToolCall['describeRun']
  },
) => Promise<string>

/** The place in which one run of a worker works. */
export interface WorkerSetting {
  taskId: string
  goal: string
  /** The folder in which the worker works: the private copy. */
  root: string
  /** The user's folder that the copy mirrors. */
  sourcePath: string
  /** Keeps the task's state, logs and patches. The worker must not write there. */
  folder: string
  policy: PolicyContext
  /** Rejects with "Exit CODE: OUTPUT", or with the policy's error when the command is not allowed. */
  run: RunTaskCommand
  machines?: RemoteMachines
  crew?: CrewHooks
}

export type CreateWorkerTools = (setting: WorkerSetting) => WorkerTools
