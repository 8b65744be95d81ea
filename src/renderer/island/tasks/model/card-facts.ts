/*
 * Derives from a task's state what its card offers and says: one main action with its label, and
 * short facts about provider, budget and next step. The action is chosen by status first, and a
 * completed task then goes through an ordered list of cases where the first match wins. The advice
 * for a failed task uses the same test as its "Try again" button, so the text mentions the button
 * only when it is offered.
 */
import { providerName } from '../../../../shared/tasks/provider-name.ts'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import { isCommandLineAgent, isWorkerTask, needsResultCheck } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'

type PrimaryActionName = 'pause' | 'resume' | 'verify' | 'open-report' | 'review' | 'open-results'

export interface TaskPrimaryAction {
  action: PrimaryActionName
  label: string
}

/** Whether the user can pick a failed task up again. */
const canTryAgain = (task: BackgroundTask) =>
  task.status === 'failed' && isWorkerTask(task) && !needsResultCheck(task) && !task.applied

function completedAction(task: BackgroundTask): TaskPrimaryAction | undefined {
  const { applied, verification, reportPath, workspaceChanges: changes, workspacePath, resultPath } = task
  // Comes before the report and the results folder, so an applied task offers those only once it
  // has a verification or while its result still needs a check.
  if (applied && !verification && !needsResultCheck(task))
    return { action: 'verify', label: 'I checked that the problem is fixed' }
  // Anything but true lets the report go first, so a task with a report and undefined changes
  // offers the report rather than "Check changes".
  if (reportPath && changes !== true) return { action: 'open-report', label: 'Open report' }
  if (!applied && changes) return { action: 'review', label: 'Review changes' }
  // Undefined is not the same as false here: false moves on to the results folder, while undefined
  // with a workspace still offers a look.
  if (!applied && changes === undefined && workspacePath) return { action: 'review', label: 'Check changes' }
  return resultPath ? { action: 'open-results', label: 'Open results folder' } : undefined
}

/** The one action that a task's card offers first. */
export function backgroundTaskPrimaryAction(task: BackgroundTask): TaskPrimaryAction | undefined {
  const { status, applied } = task
  if (status === 'running' || status === 'queued')
    // A coding agent in a terminal can only be stopped.
    return isCommandLineAgent(task) ? undefined : { action: 'pause', label: 'Pause task' }
  if (status === 'paused' && !needsResultCheck(task) && !applied) return { action: 'resume', label: 'Resume' }
  // A failed task that doesn't pass this test gets no main action, since the last line serves
  // completed tasks only.
  if (canTryAgain(task)) return { action: 'resume', label: 'Try again' }
  return status === 'completed' ? completedAction(task) : undefined
}

function budgetFact({ usage, budget }: BackgroundTask): string | undefined {
  // The defaults make a missing cost or limit fail the next test, while a real cost of 0 passes
  // and reads "0% of its budget used".
  const [cost = -1, limit = 0] = [usage?.costUsd, budget?.maxCostUsd]
  if (!(cost >= 0 && limit > 0)) return undefined
  // Capped at 100: a cost of 3 against a limit of 2 is 150%, shown as 100%. A cost of 0.004
  // against 1 rounds to 0, which the next line words as "under 1%".
  const share = Math.min(100, Math.round((cost / limit) * 100))
  return cost > 0 && share < 1 ? 'under 1% of its budget used' : `${share}% of its budget used`
}

function nextFact(task: BackgroundTask): string | undefined {
  const { question, failedCheck } = task
  switch (taskStanding(task)) {
    case 'asks':
      return question ? `Waiting for your answer: ${question}` : 'Waiting for your answer.'
    case 'unapplied':
      return failedCheck
        ? `${failedCheck} still fails. Review the change before you apply it.`
        : 'Review the change, then apply it.'
    case 'to be checked':
      return 'Check the result, then mark it checked.'
    case 'paused':
      return 'Paused. Resume when you are ready.'
    case 'failed':
      return canTryAgain(task)
        ? 'It stopped. The reason is above; press Try again to pick it back up.'
        : 'It stopped. The reason is above; start it again when that is fixed.'
    default:
      return undefined
  }
}

export function backgroundTaskCardFacts(task: BackgroundTask) {
  const [budget, next] = [budgetFact(task), nextFact(task)]
  // A fact that is undefined leaves its key out of the object altogether.
  return { provider: providerName(task), ...(budget && { budget }), ...(next && { next }) }
}
