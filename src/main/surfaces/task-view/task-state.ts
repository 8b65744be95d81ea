/*
 * Turns a task into the texts and tone that its window displays, computed anew from the task and
 * the given time.
 */
import { backgroundTaskJobName } from '../../../shared/speech/tasks/check-in.ts'
import { signInChoices, signInQuestionLine } from '../../../shared/speech/tasks/sign-in.ts'
import { taskProgressLine } from '../../../shared/tasks/progress-line.ts'
import { taskStanding } from '../../../shared/tasks/standing.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { TASK_PIP_TONES, type TaskPipState } from '../../../shared/tasks/task-view.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised } from '../../../shared/util/words.ts'

/**
 * Empty texts count as missing, so a finished task falls back from the spoken summary to the
 * written one and then to a fixed phrase. A failed task puts its error first.
 */
function lineOf(task: BackgroundTask, now: number): string {
  const { summary, spokenSummary, error } = task
  switch (taskStanding(task)) {
    case 'done':
    case 'applied':
      return spokenSummary || summary || 'Done.'
    case 'failed':
      return error || spokenSummary || summary || 'It stopped.'
    case 'stopped':
      return 'Stopped.'
    default:
      return taskProgressLine(task, now)
  }
}

/** What the window says about a task. */
export function taskPipState(
  task: BackgroundTask,
  source: TaskPipState['source'],
  now: number,
): TaskPipState {
  const { id, status, signIn } = task
  // Choices appear only while the task really waits; a sign-in left over in another status is
  // ignored.
  const ask =
    status === 'waiting_for_input' && signIn
      ? { question: signInQuestionLine(signIn), choices: signInChoices(signIn) }
      : undefined
  // An open question replaces the progress line, and without one the ask key is left out
  // altogether.
  return {
    taskId: id,
    title: backgroundTaskJobName(task),
    status,
    tone: TASK_PIP_TONES[taskStanding(task)],
    line: ask?.question ?? capitalised(oneLine(lineOf(task, now).replace(/\s+/g, ' '))),
    source,
    ...(ask && { ask }),
  }
}
