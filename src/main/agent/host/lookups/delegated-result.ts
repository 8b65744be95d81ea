const CREATED_BEFORE_MS = 5000
const CREATED_AFTER_MS = 120_000

interface TaskRow {
  kind: string
  crewId?: string
  createdAt: number
  status: string
  summary?: string
  error?: string
  reportPath?: string
}

/** The state of the background task that an ask started, found by the time of the ask. */
export function delegatedResult(
  askAt: number,
  tasks: readonly TaskRow[],
  gistOf: (summary: string) => string,
) {
  const task = tasks.find(
    ({ kind, crewId, createdAt }) =>
      kind === 'agent-task' &&
      !crewId &&
      createdAt >= askAt - CREATED_BEFORE_MS &&
      createdAt <= askAt + CREATED_AFTER_MS,
  )
  if (!task) return null
  const { status, summary = '', error = '', reportPath } = task
  return {
    status,
    gist: status === 'completed' ? gistOf(summary) : error.slice(0, 200),
    ...(reportPath && { reportPath }),
  }
}
