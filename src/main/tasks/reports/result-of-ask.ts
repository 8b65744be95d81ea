import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

/** Longer findings are kept as a report. */
const GIST_MAX = 500

/** What became of the background task that an ask started or joined. */
export function resultOfAsk(askId: string, tasks: readonly BackgroundTask[]) {
  const task = tasks.find(
    (each) => !each.crew && (each.askId === askId || each.joinedAskIds?.includes(askId)),
  )
  if (!task) return null
  const { status, summary, error = '', reportPath } = task
  return {
    status,
    gist: oneLine(status === 'completed' ? summary : error, GIST_MAX),
    ...(reportPath && { reportPath }),
  }
}
