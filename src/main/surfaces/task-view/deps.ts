import type { Rectangle } from '../../../platform/screen.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { TaskPipFrame } from '../../../shared/tasks/task-view.ts'

interface ScreencastBrowser {
  /** Resolves to a stop function, or to nothing when no page is open. */
  startScreencast(options: {
    maxWidth: number
    intervalMs: number
    onFrame(frame: TaskPipFrame): void
  }): Promise<(() => unknown) | null | undefined>
}

/** Where the pictures of a task come from: its own browser, or a window of the user's. */
export type TaskPipSource =
  | { kind: 'screencast'; browser: ScreencastBrowser; pageKey: string }
  | { kind: 'window'; windowId(): Promise<number | null> }

/** The order of the displays' ids and the bounds that the user gave the window there. */
export type BoundsByDisplay = Record<string, Rectangle>

export interface TaskPipDeps {
  task(id: string): BackgroundTask | undefined
  source(id: string): TaskPipSource | undefined
  captureWindow(windowId: number): Promise<TaskPipFrame | null>
  /** Answers the task's sign-in question. */
  answer(id: string, choice: string): Promise<unknown>
  /** Receives the id of the task that the window shows now. */
  onChange(taskId: string | null): void
  now?(): number
}

export const log = (line: string) => console.log(`[jarn-pip] ${line}`)
export const shortId = (id: string) => id.slice(0, 8)
