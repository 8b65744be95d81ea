import type { TaskResource } from '../../../shared/tasks/task.ts'
import type { PolicyContext } from '../../safety/commands/context.ts'
import type { TerminalSessions } from '../../safety/commands/terminal-call.ts'

export interface ProcessOptions {
  /** A pseudo-terminal. */
  pty?: boolean
  /** A server that the user wants to keep after the task. */
  retain?: boolean
  /** The user allowed this command, so the policy is not asked. */
  approved?: boolean
  /** The user was asked for this very command, so it may end by itself after the task. */
  ordered?: boolean
  /** False when nobody types into it: its standard input is empty. */
  hasInput?: boolean
}

/** The child processes of one task. A refused command rejects with the policy's error. */
export interface TaskProcesses {
  start(command: string, args: readonly string[], options?: ProcessOptions): Promise<TaskResource>
  /** Waits up to `waitMs` for the process to end. */
  read(id: string, waitMs?: number): Promise<TaskResource>
  /** The start and the end of the output. It names the file with the whole output when something is left out. */
  bounded(id: string, limit?: number): string
  /** How many characters it has printed. */
  printed(id: string): number
  input(id: string, text: string): void | Promise<void>
  stop(id: string): Promise<void>
  list(): TaskResource[]
  /** What runs on this computer, and which of it this task has started. */
  programs(): Promise<PolicyContext['programs']>
  /** What the command policy must know of the open sessions. */
  sessions: TerminalSessions
  /** Whether a process runs that is retained, or ordered and not silent for too long. */
  hasKeptRunning(): boolean
  /** The task has ended: stops every process that is not retained, and an ordered one once it hangs. */
  finish(): Promise<void>
  /** Stops every process, also retained ones, and returns how many ran. */
  stopAll(): Promise<number>
  /** Stops every process, also retained ones. */
  close(): Promise<void>
  /** The same within this call, for the end of the application. */
  closeNow(): void
}

export type CreateTaskProcesses = (setting: {
  /** The working folder. */
  folder: string
  /** Keeps the whole output of each process. */
  logsFolder: string
  policy: PolicyContext
  owner: { taskId: string; crewId?: string }
  onChange(): void
}) => TaskProcesses
