import type { BackgroundTask, BackgroundTaskStatus } from '../../../shared/tasks/task.ts'
import { ownTasks } from './task-talk.ts'

/** The user paused or ended the others. */
const isNews = ({ status, budgetStop, recovery, error }: BackgroundTask): boolean =>
  status === 'completed' ||
  status === 'failed' ||
  status === 'waiting_for_input' ||
  (status === 'paused' && Boolean(budgetStop || recovery?.required || error))

/** Finds the tasks that have come to their end or to a question since the last list. */
export class TaskReports {
  #known: Map<string, BackgroundTaskStatus> | undefined

  get isEmpty(): boolean {
    return this.#known === undefined
  }

  /** The first list is history, and reports nothing. */
  newsIn(tasks: readonly BackgroundTask[]): BackgroundTask[] {
    const known = this.#known
    this.#known = new Map(tasks.map(({ id, status }) => [id, status]))
    if (!known) return []
    return ownTasks(tasks).filter((task) => isNews(task) && known.get(task.id) !== task.status)
  }
}
