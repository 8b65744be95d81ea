import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { ownTasks } from './task-talk.ts'

/** The user paused or ended the others. */
const isNews = ({ status, budgetStop, recovery, error }: BackgroundTask): boolean =>
  status === 'completed' ||
  status === 'failed' ||
  status === 'waiting_for_input' ||
  (status === 'paused' && Boolean(budgetStop || recovery?.required || error))

/** A crew can ask again while it waits. The question of a sign-in only changes with what the user does about it. */
const isNewQuestion = (task: BackgroundTask, before: BackgroundTask): boolean =>
  task.status === 'waiting_for_input' && !task.signIn && task.question !== before.question

/** Finds the tasks that have come to their end or to a question since the last list. */
export class TaskReports {
  #known: Map<string, BackgroundTask> | undefined

  get isEmpty(): boolean {
    return this.#known === undefined
  }

  /** The first list is history, and reports nothing. */
  newsIn(tasks: readonly BackgroundTask[]): BackgroundTask[] {
    const known = this.#known
    this.#known = new Map(tasks.map((task) => [task.id, task]))
    if (!known) return []
    return ownTasks(tasks).filter((task) => {
      const before = known.get(task.id)
      return isNews(task) && (before?.status !== task.status || isNewQuestion(task, before))
    })
  }
}
