import { backgroundTaskJobName } from '../../../shared/speech/tasks/check-in.ts'
import { signInChoices, signInQuestionLine } from '../../../shared/speech/tasks/sign-in.ts'
import { taskProgressLine } from '../../../shared/tasks/progress-line.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { type TaskPipState, taskPipTone } from '../../../shared/tasks/task-view.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised } from '../../../shared/util/words.ts'

/** "Done for the shop: " says nothing that the window doesn't show. */
const DONE_LEAD = /^Done(?: (?:for|with))? [^:]{0,80}: */

function lineOf(task: BackgroundTask, now: number): string {
  const { status, summary, spokenSummary, error } = task
  switch (taskPipTone(task)) {
    case 'done':
      return (spokenSummary || summary || 'Done.').replace(DONE_LEAD, '')
    case 'stopped':
      return status === 'canceled' ? 'Stopped.' : error || summary || 'It stopped.'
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
  const ask =
    status === 'waiting_for_input' && signIn
      ? { question: signInQuestionLine(signIn), choices: signInChoices(signIn) }
      : undefined
  return {
    taskId: id,
    title: backgroundTaskJobName(task),
    status,
    tone: taskPipTone(task),
    line: ask?.question ?? capitalised(oneLine(lineOf(task, now).replace(/\s+/g, ' '))),
    source,
    ...(ask && { ask }),
  }
}
