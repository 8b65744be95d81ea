import { bm25Rank } from '../../../shared/ranking/bm25.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { standingClause } from '../../../shared/tasks/standing.ts'
import { isOfAsk } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

/** Longer findings are kept as a report. */
const GIST_MAX = 500
const GOAL_MAX = 200
const FOUND_MAX = 3

function resultOf(task: BackgroundTask) {
  const { status, summary, error = '', reportPath } = task
  return {
    status: standingClause(task),
    gist: oneLine(status === 'completed' ? summary : error || summary, GIST_MAX),
    ...(reportPath && { reportPath }),
  }
}

/** What became of the background task that an ask started or joined. */
export function resultOfAsk(askId: string, tasks: readonly BackgroundTask[]) {
  const task = tasks.find((each) => !each.crew && isOfAsk(each, askId))
  return task ? resultOf(task) : null
}

/**
 * Finds the tasks that the planner has not started itself, as lines for a model; empty when none matches. The action log
 * holds no ask for them.
 */
export function searchTaskResults(words: string, tasks: readonly BackgroundTask[]): string {
  const own = tasks.filter(({ crew, trigger }) => !crew && trigger !== 'delegate')
  const found = bm25Rank(words, own, ({ title, goal, summary }) => `${title} ${goal} ${summary}`)
  const lines = found.slice(0, FOUND_MAX).map(({ item }) => {
    const { status, gist, reportPath } = resultOf(item)
    const head = `Background task of ${item.createdAt} that ${status}: ${oneLine(item.goal, GOAL_MAX)}`
    return [head, gist, reportPath && `report at ${reportPath}`].filter(Boolean).join('; ')
  })
  return lines.length > 0 ? wrapUntrusted('background tasks', lines.join('\n')) : ''
}
