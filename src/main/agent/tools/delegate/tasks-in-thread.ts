import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { lastSeenAt, lastSeenFirst } from '../../../../shared/tasks/last-seen.ts'
import { standingClause, taskStanding } from '../../../../shared/tasks/standing.ts'
import { isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

const QUESTION_MAX = 300

/** The worker may have read what it asks on a page. */
function clauseOf(task: BackgroundTask): string {
  const clause = `"${task.title}" ${standingClause(task)}`
  const question = task.status === 'waiting_for_input' && oneLine(task.question ?? '', QUESTION_MAX)
  return question ? `${clause}: ${wrapUntrusted('question', question)}` : clause
}

/** The record of a crew's worker doesn't tell whether the crew has changed anything. */
const hasChanges = (task: BackgroundTask): boolean =>
  task.crew ? isFinished(task) : ['unapplied', 'applied'].includes(taskStanding(task))

/** The work whose changes the user has looked at since the latest changes came. "Apply it" means these. */
function lookedAtLast(tasks: readonly BackgroundTask[]): BackgroundTask | undefined {
  const [latest] = lastSeenFirst(tasks.filter((task) => !task.dismissedAt && hasChanges(task)))
  return latest && lastSeenAt(latest) > latest.updatedAt ? latest : undefined
}

/** Names the background work that earlier asks began or changed, and tells how it stands now. */
export function withTasks(thread: readonly ThreadEntry[], tasks: readonly BackgroundTask[]): ThreadEntry[] {
  const seen = lookedAtLast(tasks)
  return thread.map((entry) => {
    const begun = tasks.filter(
      ({ askId, joinedAskIds, crew }) =>
        !crew && (askId === entry.ask_id || joinedAskIds?.includes(entry.ask_id)),
    )
    if (begun.length === 0) return entry
    const did = begun
      .map((task) => `${clauseOf(task)}${task === seen ? ' (the user looked at its changes last)' : ''}`)
      .join('; ')
    // The page also begins work by itself.
    const steps = entry.steps.some(({ tool }) => tool === 'delegate')
      ? entry.steps
      : [...entry.steps, { tool: 'delegate', state: 'verified' }]
    return { ...entry, steps: steps.map((step) => (step.tool === 'delegate' ? { ...step, did } : step)) }
  })
}
