const TASK_RUNNING_TTL_MS = 30 * 60_000
const TASK_WAITING_TTL_MS = 12 * 60 * 60_000
const INTERRUPTION_GRACE_MS = 60_000

/** The fields of a background task that the activity model reads. Times are date-time texts. */
export interface TaskRow {
  id: string
  status: string
  projectName?: string
  title?: string
  provider?: string
  outcome?: string
  createdAt: string
  updatedAt: string
  dismissedAt?: string
  crew?: { crewId: string }
  execution?: { interruptedAt?: string }
}

export const timeOf = (text: string | undefined) => Date.parse(text ?? '') || 0

const awaitsReview = ({ outcome }: TaskRow) => outcome === 'uncertain' || outcome === 'proposed'

function backgroundTaskActive(task: TaskRow): boolean {
  if (task.dismissedAt || task.status === 'failed' || task.status === 'canceled') return false
  return awaitsReview(task) || ['queued', 'running', 'paused', 'waiting_for_input'].includes(task.status)
}

export const backgroundTaskWaiting = (task: TaskRow) =>
  task.status === 'waiting_for_input' || task.status === 'paused' || awaitsReview(task)

/** Keeps the newest row of each task and sorts the rows into active and finished ones. */
export function backgroundTaskViews<Task extends TaskRow>(tasks: Task[]) {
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
export function backgroundTaskLive(task: TaskRow, now: number): boolean {
  if (!backgroundTaskActive(task)) return false
  const runs = task.status === 'running' || task.status === 'queued'
  const updatedAt = timeOf(task.updatedAt)
  const interruptedAt = timeOf(task.execution?.interruptedAt)
  if (!runs && interruptedAt && updatedAt - interruptedAt < INTERRUPTION_GRACE_MS) return false
  return now - updatedAt <= (runs ? TASK_RUNNING_TTL_MS : TASK_WAITING_TTL_MS)
}
