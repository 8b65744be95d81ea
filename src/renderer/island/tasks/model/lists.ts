import { type StandingFacts, type TaskStanding, taskStanding } from '../../../../shared/tasks/standing.ts'
import { isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'

const TASK_RUNNING_TTL_MS = 30 * 60_000
const TASK_WAITING_TTL_MS = 12 * 60 * 60_000
const INTERRUPTION_GRACE_MS = 60_000

/** The fields of a task that its place in the lists depends on. */
export type ListedTask = Pick<BackgroundTask, 'id' | 'status' | 'createdAt' | 'updatedAt'> &
  StandingFacts &
  Partial<Pick<BackgroundTask, 'dismissedAt' | 'execution'>>

export const timeOf = (text: string | undefined) => Date.parse(text ?? '') || 0

const WAITING: readonly TaskStanding[] = ['asks', 'paused', 'unapplied', 'to be checked']

/** Whether an active task waits for the user. */
export const backgroundTaskWaiting = (task: ListedTask) => WAITING.includes(taskStanding(task))

/** Whether the task belongs to the live list. A result that the user must check or review keeps it there. */
export const backgroundTaskActive = (task: ListedTask): boolean =>
  !task.dismissedAt &&
  task.status !== 'failed' &&
  task.status !== 'canceled' &&
  (backgroundTaskWaiting(task) || !isFinished(task))

/** Keeps the newest row of each task and sorts the rows into active and finished ones. */
export function backgroundTaskViews<Task extends ListedTask>(tasks: readonly Task[]) {
  const byId = new Map<string, Task>()
  for (const task of tasks) {
    if (timeOf(task.updatedAt) >= timeOf(byId.get(task.id)?.updatedAt)) byId.set(task.id, task)
  }
  const rows = [...byId.values()]
  const newest = (field: 'createdAt' | 'updatedAt') => (one: Task, other: Task) =>
    timeOf(other[field]) - timeOf(one[field])
  return {
    active: rows.filter(backgroundTaskActive).sort(newest('createdAt')),
    finished: rows.filter((task) => !backgroundTaskActive(task)).sort(newest('updatedAt')),
  }
}

/** An active task stops counting as live when it was interrupted, or has been silent for too long. */
export function backgroundTaskLive(task: ListedTask, now: number): boolean {
  if (!backgroundTaskActive(task)) return false
  const runs = task.status === 'running' || task.status === 'queued'
  const updatedAt = timeOf(task.updatedAt)
  const interruptedAt = timeOf(task.execution?.interruptedAt)
  if (!runs && interruptedAt && updatedAt - interruptedAt < INTERRUPTION_GRACE_MS) return false
  return now - updatedAt <= (runs ? TASK_RUNNING_TTL_MS : TASK_WAITING_TTL_MS)
}

/** Puts the tasks of one project folder together. Work on the web, and work without a folder, stands alone. */
export function groupBackgroundTasks<Task extends Pick<BackgroundTask, 'id' | 'surface' | 'projectPath'>>(
  tasks: readonly Task[],
): Task[][] {
  const folderOf = ({ surface, projectPath }: Task) =>
    surface === 'web' ? '' : projectPath.replace(/[\\/]+$/, '')
  return [...Map.groupBy(tasks, (task) => folderOf(task) || task.id).values()]
}
