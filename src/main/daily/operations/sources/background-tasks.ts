import { type OperationReport, operationId } from '../../../../shared/daily/operations.ts'
import type { SpokenTask } from '../../../../shared/speech/tasks/spoken-task.ts'
import { type TaskStanding, taskStanding } from '../../../../shared/tasks/standing.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { runSteps } from '../../../../shared/util/run-steps.ts'
import type { OperationHub } from '../hub.ts'
import { isFinished } from '../records.ts'

/** The fields of a background task that its operation is made from. */
export interface ReportedTask extends SpokenTask {
  id: string
  projectName?: string
  projectPath?: string
  /** Present for a run of a scheduled job, whose end the job's own notice tells. */
  job?: object
  /** It goes on with an ask, and its goal also tells the worker what that ask had done. */
  handoff?: object
  window?: object
  /** "delegate" for work that the planner has handed over: its title is the goal of a longer brief. */
  trigger?: string
  /** When the user removed the ended task from the list. */
  dismissedAt?: string
}

function spokenLine(task: ReportedTask): string {
  const name = task.projectName || 'A background task'
  switch (taskStanding(task)) {
    case 'to be checked':
      if (task.recovery?.required)
        return `${name} needs a result check before an interrupted action can be retried.`
      return task.connectorOutcome === 'read_back'
        ? `${name} needs a result check. I found the change but couldn't check what it says.`
        : `${name} needs a result check. I couldn't confirm the change went through.`
    case 'unapplied':
      return task.failedCheck
        ? `${name} has changes for you to review, but ${task.failedCheck} still fails.`
        : `${name} has changes ready for review. The original problem still needs to be checked.`
    case 'asks':
      return `${name} needs your input. ${task.question ?? ''}`.trim()
    case 'applied':
    case 'done':
    case 'partly done':
      return task.spokenSummary || `${name}: ${task.summary || 'finished.'}`
    case 'failed':
      return `${name}: ${task.error || task.spokenSummary || task.summary || 'the task failed.'}`
    default:
      return ''
  }
}

/** These have ended, but are not done. */
const NEEDS_REVIEW: readonly TaskStanding[] = ['unapplied', 'partly done']

function backgroundTaskUpdate(task: ReportedTask): OperationReport {
  const isTitled = task.job || task.handoff || task.window || task.trigger === 'delegate'
  const standing = taskStanding(task)
  // Neither state is news, and both end a question that the task had.
  const status = task.status === 'queued' || task.status === 'paused' ? 'running' : task.status
  // A running task's summary changes at every step, and each change would be written and pushed.
  const ended = isFinished(task.status)
  return {
    id: operationId('background', task.id),
    kind: 'background-task',
    status: standing === 'to be checked' ? 'waiting_for_input' : status,
    // A cancel is the user's own act.
    announce: task.status !== 'canceled' && !(task.job && ended),
    ...presentFields({
      title: isTitled ? task.title : task.goal || task.title,
      label: task.projectName,
      projectKey: task.projectPath,
      result: ended && task.summary,
      error: ended && task.error,
      question: task.question,
      spoken: spokenLine(task),
      actionTag: NEEDS_REVIEW.includes(standing) ? ('Needs review' as const) : undefined,
    }),
  }
}

/** Returns the listener for the whole task list. The first list after the start is history and files nothing. */
export function backgroundTaskOperations(hub: Pick<OperationHub, 'acknowledge' | 'publish'>) {
  let seeded = false
  /** The ended tasks with changes to apply. */
  let unapplied = new Set<string>()
  return (tasks: readonly ReportedTask[]): void => {
    const seed = !seeded && { announce: false }
    seeded = true
    for (const task of tasks) {
      runSteps('reporting a task', () => task.crew || hub.publish({ ...backgroundTaskUpdate(task), ...seed }))
      // Only the user puts changes into their project, or learns there that it has them already.
      const isThere = unapplied.has(task.id) && task.status === 'completed' && task.workspaceChanges === false
      const isSettled = task.dismissedAt || taskStanding(task) === 'applied' || isThere
      if (isSettled) hub.acknowledge(operationId('background', task.id))
    }
    const waiting = tasks.filter((task) => task.workspaceChanges && taskStanding(task) === 'unapplied')
    unapplied = new Set(waiting.map(({ id }) => id))
  }
}
