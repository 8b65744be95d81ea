import type { BackgroundTask, TaskResource } from '../../../shared/tasks/task.ts'

/** Runs the tasks of coding agents, each in a terminal in the user's own project. */
export interface AgentTerminals {
  /** Writes the task's progress and its end to the record, and calls `changed` after each change. */
  startCliTask(task: BackgroundTask, callbacks: { changed(durable: boolean): void; cancel(): void }): void
  controlCliTask(task: BackgroundTask, action: string, input: unknown): Promise<object>
  /** Ends the terminal and returns its last resources. */
  close(taskId: string): TaskResource[] | undefined
  /** Also drops its output. */
  forget(taskId: string): void
}
