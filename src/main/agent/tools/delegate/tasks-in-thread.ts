import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { STANDING_CLAUSE, taskStanding } from '../../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'

const clauseOf = (task: BackgroundTask) => `"${task.title}" ${STANDING_CLAUSE[taskStanding(task)]}`

/** Names the background work that the steps of earlier asks began or changed, and tells how it stands now. */
export const withTasks = (thread: readonly ThreadEntry[], tasks: readonly BackgroundTask[]): ThreadEntry[] =>
  thread.map((entry) => {
    const begun = tasks.filter(
      ({ askId, joinedAskIds, crew }) =>
        !crew && (askId === entry.ask_id || joinedAskIds?.includes(entry.ask_id)),
    )
    if (begun.length === 0) return entry
    const did = begun.map(clauseOf).join('; ')
    return {
      ...entry,
      steps: entry.steps.map((step) => (step.tool === 'delegate' ? { ...step, did } : step)),
    }
  })
