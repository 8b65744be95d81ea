import { backgroundTaskJobName, taskCheckInLine } from '../speech/tasks/check-in.ts'
import { capitalised } from '../util/words.ts'
import type { BackgroundTask } from './task.ts'

/** How a task is getting on, for a place that shows its title already. */
export const taskProgressLine = (task: BackgroundTask, now: number): string =>
  capitalised(
    taskCheckInLine(task, { now })
      .replace(`${backgroundTaskJobName(task)}: `, () => '')
      .replace(`${backgroundTaskJobName(task)} has ended, but `, () => '')
      .replace(/^still working, /, ''),
  )
