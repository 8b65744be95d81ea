/*
 * Words the state of a task as a short label, a tone and one line of text. Label and tone start
 * from taskStanding, which tells apart the outcomes that share the status "completed", while the
 * line switches on the raw status and looks for the best text the task carries. For queued tasks
 * the other tasks matter too, so callers pass the list; without it the task is judged as if it
 * were alone.
 */
import { firstSentence } from '../../../../shared/loop/wording/first-sentence.ts'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { currentHost, stepLine } from './step-words.ts'
import { backgroundTaskIsWaiting, backgroundTaskWaitLine } from './waiting.ts'

export type BackgroundTaskTone =
  'starting' | 'working' | 'waiting' | 'needs' | 'paused' | 'done' | 'failed' | 'stopped'

/** What the task manager writes into the summary before the task has done anything. */
const STARTUP_SUMMARY = /^(?:starting|queued|continuing(?: with your answer)?)$/i

/**
 * One step or an activity is enough to end the starting phase, even if the summary still holds its
 * first text.
 */
const justStarting = ({ status, steps, activity, summary }: BackgroundTask) =>
  status === 'running' && steps.length === 0 && !activity && STARTUP_SUMMARY.test(summary.trim())

export function backgroundTaskLabel(
  task: BackgroundTask,
  tasks: readonly BackgroundTask[] = [],
  now = Date.now(),
): string {
  switch (taskStanding(task)) {
    case 'queued':
      return backgroundTaskIsWaiting(task, tasks, now) ? 'Waiting' : 'Starting'
    case 'running':
      return justStarting(task) ? 'Starting' : 'Working'
    case 'paused':
      return 'Paused'
    case 'asks':
      return 'Needs your input'
    case 'to be checked':
      return 'Needs a result check'
    case 'unapplied':
      return 'Ready for review'
    case 'applied':
      return task.verification ? 'Verified' : 'Applied'
    case 'done':
      return 'Done'
    case 'partly done':
      return 'Not finished'
    case 'failed':
      return 'Failed'
    case 'stopped':
      return 'Canceled'
  }
}

export function backgroundTaskTone(
  task: BackgroundTask,
  tasks: readonly BackgroundTask[] = [],
): BackgroundTaskTone {
  switch (taskStanding(task)) {
    case 'queued':
      return backgroundTaskIsWaiting(task, tasks) ? 'waiting' : 'starting'
    case 'running':
      // The tone follows the word of the label, so rewording "Starting" there without changing
      // this comparison would make a starting task look working.
      return backgroundTaskLabel(task, tasks) === 'Starting' ? 'starting' : 'working'
    case 'asks':
    case 'to be checked':
    case 'unapplied':
    case 'partly done':
      return 'needs'
    case 'paused':
      return 'paused'
    case 'applied':
    case 'done':
      return 'done'
    case 'failed':
      return 'failed'
    case 'stopped':
      return 'stopped'
  }
}

function runningLine(task: BackgroundTask): string {
  const { activity, steps, summary } = task
  if (activity) return activity
  const step = steps.findLast(({ label }) => label)
  // A startup summary says nothing of the work, so it gives way to the fixed text, as an empty one
  // does.
  if (!step) return (!STARTUP_SUMMARY.test(summary.trim()) && firstSentence(summary)) || 'Starting…'
  const host = step.command === 'browser' && currentHost(task)
  const line = stepLine(step)
  // Adds the host just where the line lacks it: "Scrolled the page on shop.example", but not a
  // second time after "Opened shop.example".
  return host && !line.includes(host) ? `${line} on ${host}` : line
}

/** One line of what the task does, waits for or came to. */
export function backgroundTaskNowLine(
  task: BackgroundTask,
  tasks: readonly BackgroundTask[] = [],
  now = Date.now(),
): string {
  const { status, heldCommand: held, question, budgetStop, error = '', summary, spokenSummary = '' } = task
  switch (status) {
    case 'queued':
      return backgroundTaskWaitLine(task, tasks, now) || 'Starting…'
    case 'waiting_for_input':
      // The host is tested first, so a held command that has one is worded as a visit and its
      // command text is not shown.
      if (held?.host) return `Wants your okay to look around on ${held.host}`
      if (held) return `Wants your okay to run ${held.command}`
      return question || 'Waiting for your answer'
    case 'paused': {
      if (budgetStop) return 'Paused at its spending safety net'
      const reason = firstSentence(error) || firstSentence(summary)
      // A reason that itself begins with "paused" would read "Paused: Paused at noon."
      return reason && !/^paused\b/i.test(reason) ? `Paused: ${reason}` : 'Paused. Resume when you are ready.'
    }
    case 'completed':
      return firstSentence(spokenSummary) || firstSentence(summary) || 'Done'
    case 'failed':
      // The error comes first here, since it tells more about a failure than a summary does.
      return firstSentence(error) || firstSentence(spokenSummary) || firstSentence(summary) || 'It stopped.'
    case 'canceled':
      return 'Stopped'
    case 'running':
      return runningLine(task)
  }
}
