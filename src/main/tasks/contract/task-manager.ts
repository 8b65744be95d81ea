import type { TaskAction, TaskControls } from '../../../shared/tasks/controls.ts'
import type { BackgroundTaskStartInput, StartedTask } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask, TaskCrewLink, TaskRunner } from '../../../shared/tasks/task.ts'
import type { TaskPipSource } from '../../surfaces/task-view/deps.ts'

export interface TaskStartOptions {
  /** The account that the task belongs to, and whose saved memory it may read. The default is the present one. */
  ownerScope?: string
  /** Values that the worker collects for a setup step. They are never stored. */
  setupValues?: { names: readonly string[]; take(values: Record<string, string>): void }
}

/** Every record that it returns is a copy. */
export interface BackgroundTaskManager {
  /** A refusal is one sentence for the user. */
  start(input: BackgroundTaskStartInput, options?: TaskStartOptions): Promise<StartedTask>
  list(): BackgroundTask[]
  /** The listener gets the whole list after every change. Returns an unsubscribe function. */
  subscribe(listener: (tasks: readonly BackgroundTask[]) => void): () => void
  control<Action extends TaskAction>(
    id: string,
    action: Action,
    input: TaskControls[Action]['input'],
  ): Promise<TaskControls[Action]['result']>
  /** Sends a message as soon as the run that asked has ended. `askId` is the ask with which the user gave it. */
  answer(id: string, text: string, askId?: string): Promise<object>
  /**
   * A finished task whose result still has to be pasted stays completed, and nothing is pasted. Returns false when there is
   * nothing to cancel.
   */
  cancel(id: string): boolean
  /** Hides a task from the lists. Returns false while it runs or waits to run. */
  dismiss(id: string): boolean
  /**
   * Deletes the finished tasks, unless the user has yet to check or apply the result, or its files exist only in the
   * task's copy. The tasks of a crew's workers are deleted only by their ids. With `isHistory`, only those go that the
   * user has dismissed, and the files of their reports stay.
   */
  erase(which?: { workers?: readonly string[]; isHistory?: boolean }): Promise<void>
  /** Deletes all runs of a scheduled job with their reports. One that still runs is canceled, and goes once it has ended. */
  eraseJob(jobId: string): Promise<void>
  /** Records whether the finished draft was handed on, so that no later start does it again. */
  markDelivered(id: string, isDelivered: boolean): void
  /** Goes on after the sign-in window closed. */
  resumeAfterSignIn(id: string, note: string): Promise<boolean>
  /** The live pictures of the page that the task works in. */
  pictures(id: string): TaskPipSource | undefined
  /** Resolves to the web address that a task was on when it finished, once its windows have closed. */
  finalPage(id: string): Promise<string>
  /** Takes back an approval that every task may hold, such as the one for a machine. */
  revokeApproval(key: string): void
  noteRunner(id: string, provider: TaskRunner['provider'], reason?: string): void

  /** For crews. */
  busy(ids: readonly string[]): boolean
  crewLink(id: string): TaskCrewLink | null
  stopTaskProcesses(ids: readonly string[]): Promise<number>
  crewCopyRemoved(ids: readonly string[], patch?: string): Promise<void>
  hideCrewViews(ids: readonly string[]): void
  showCrewViews(ids: readonly string[]): void
  /** The user looks at the joint changes of these workers, or has them applied or undone. */
  noteReview(ids: readonly string[]): void
}
