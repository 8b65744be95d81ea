/** Each change of a task's state, with all fields of its record that go with it. Nothing else writes its status. */
import { type SignInPrompt, signInQuestionLine } from '../../../shared/speech/tasks/sign-in.ts'
import { isCommandLineAgent, isWorkerTask } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { settleBackgroundSearches } from './track-search.ts'

/** What the task was doing has stopped. */
export function settleWork(task: BackgroundTask): void {
  delete task.activity
  for (const step of task.steps)
    if (step.status === 'running' || step.status === 'queued') step.status = 'canceled'
  settleBackgroundSearches(task)
}

/** Nothing that the task has started runs any more. */
export function stopResources(task: BackgroundTask): void {
  const rows = task.resources?.map((row) => ({ ...row, status: 'stopped' as const }))
  if (rows) task.resources = rows
}

/** Puts the task into the queue again. It may have waited, paused or failed. */
export function queueTask(task: BackgroundTask, summary: string): void {
  for (const field of ['error', 'question', 'signIn', 'budgetStop', 'spokenSummary', 'success'] as const)
    delete task[field]
  task.status = 'queued'
  task.summary = summary
}

export function beginTask(task: BackgroundTask): void {
  task.status = 'running'
  task.summary = 'Starting'
}

/** A sign-in has a question of its own. */
export function askUser(task: BackgroundTask, question: string, signIn?: SignInPrompt | null): void {
  if (signIn) task.signIn = signIn
  else delete task.signIn
  task.question = signIn ? signInQuestionLine(signIn) : question
  task.status = 'waiting_for_input'
  task.summary = 'Waiting for your response.'
}

/** `reason` is absent when the user paused it. */
export function pauseTask(task: BackgroundTask, reason?: string): void {
  task.status = 'paused'
  if (reason) task.error = reason
  task.summary = reason ?? 'Paused'
  settleWork(task)
}

export interface TaskReport {
  summary: string
  spoken: string
  success?: BackgroundTask['success']
  left?: BackgroundTask['left']
  failedCheck?: string
  /** Whether the private copy holds changes. Absent when that is not known. */
  changes?: boolean
}

/** The task has ended with a report. One that was to mend a project, and left it as it was, has failed. */
export function completeTask(task: BackgroundTask, report: TaskReport): void {
  const { summary, spoken, success, left, failedCheck, changes } = report
  for (const field of ['success', 'left', 'failedCheck', 'workspaceChanges'] as const) delete task[field]
  if (success) task.success = success
  if (left) task.left = left
  if (failedCheck) task.failedCheck = failedCheck
  if (changes !== undefined) task.workspaceChanges = changes
  task.summary = summary
  if (spoken) task.spokenSummary = spoken
  const isInVain = success === 'failed' || (failedCheck !== undefined && !task.surface)
  // A crew judges its workers itself.
  task.status = isInVain && changes === false && !task.crew ? 'failed' : 'completed'
  settleWork(task)
}

export function failTask(task: BackgroundTask, reason: string): void {
  // It belongs to an answer that the user has followed up since.
  delete task.spokenSummary
  task.status = 'failed'
  task.error = reason
  task.summary = reason
  settleWork(task)
}

export function cancelTask(task: BackgroundTask, summary = 'Canceled'): void {
  for (const field of ['question', 'signIn', 'heldCommand', 'error'] as const) delete task[field]
  task.status = 'canceled'
  task.summary = summary
  settleWork(task)
  stopResources(task)
}

/** The project has the task's changes now, or has them no longer. */
export function setApplied(task: BackgroundTask, applied: boolean, note = ''): void {
  for (const field of ['changing', 'applyConflict', 'verification', 'applyNote'] as const) delete task[field]
  task.applied = applied
  if (note) task.applyNote = note
}

/** The application has ended, and the task with it. One that worked or was about to can go on from its checkpoint. */
export function interruptTask(task: BackgroundTask): void {
  if (!isWorkerTask(task))
    cancelTask(
      task,
      isCommandLineAgent(task)
        ? 'The CLI terminal ended when Jarn stopped. Start a new terminal to continue.'
        : undefined,
    )
  else if (task.status === 'running' || task.status === 'queued') {
    pauseTask(task)
    task.summary = 'Paused when Jarn stopped. Resume to go on.'
  } else settleWork(task)
}
