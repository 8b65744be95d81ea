import { CREW_LIMITS, isSamePlace } from '../../../../shared/tasks/concurrency.ts'
import { isCommandLineAgent } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { timeOf } from './lists.ts'
import { backgroundTaskTitle } from './titles.ts'

/** How long a queued task is shown as starting. */
export const QUEUE_GRACE_MS = 3000
/** Past the end of the grace period, so that the redraw surely finds it over. */
const RECHECK_MARGIN_MS = 50

const canWait = (task: BackgroundTask) => task.status === 'queued' && !isCommandLineAgent(task)

/** The running tasks that keep a queued one from starting, by the task manager's own rule. */
export function backgroundTaskQueuedBehind(
  task: BackgroundTask,
  tasks: readonly BackgroundTask[],
): BackgroundTask[] {
  if (!canWait(task)) return []
  const running = tasks.filter(
    (other) =>
      other.id !== task.id && other.status === 'running' && !other.dismissedAt && !isCommandLineAgent(other),
  )
  const slot = running.filter(({ crew }) => crew?.crewId === task.crew?.crewId)
  const limit = task.crew ? CREW_LIMITS.workers : CREW_LIMITS.backgroundRunning
  const samePlace = running.filter(
    (other) =>
      !(task.crew && other.crew?.crewId === task.crew.crewId) &&
      isSamePlace(other.projectPath, task.projectPath),
  )
  return [...new Set([...(slot.length >= limit ? slot : []), ...samePlace])]
}

/** Whether a queued task waits for something, and is not just about to start. */
export const backgroundTaskIsWaiting = (
  task: BackgroundTask,
  tasks: readonly BackgroundTask[] = [],
  now = Date.now(),
): boolean =>
  canWait(task) &&
  (backgroundTaskQueuedBehind(task, tasks).length > 0 || now - timeOf(task.updatedAt) >= QUEUE_GRACE_MS)

/** Says what a queued task waits for, without a final full stop. Empty when it doesn't wait. */
export function backgroundTaskWaitLine(
  task: BackgroundTask,
  tasks: readonly BackgroundTask[] = [],
  now = Date.now(),
): string {
  if (!backgroundTaskIsWaiting(task, tasks, now)) return ''
  const behind = backgroundTaskQueuedBehind(task, tasks)
  const inPlace = behind.find(({ projectPath }) => isSamePlace(projectPath, task.projectPath))
  if (inPlace)
    return `Waits for “${backgroundTaskTitle(inPlace)}”, which works in ${inPlace.projectName || 'the same folder'}`
  if (behind.length > 0) return `Waits until one of ${behind.length} running tasks ends`
  return 'Waits for its turn'
}

/** The next moment at which a queued task turns from starting to waiting without a new list. */
export function backgroundTaskQueueRecheckAt(tasks: readonly BackgroundTask[], now: number): number | null {
  const due = tasks
    .filter((task) => canWait(task) && !backgroundTaskIsWaiting(task, tasks, now))
    .map(({ updatedAt }) => Date.parse(updatedAt) + QUEUE_GRACE_MS + RECHECK_MARGIN_MS)
    .filter((at) => at > now)
  return due.length > 0 ? Math.min(...due) : null
}
