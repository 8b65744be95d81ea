/*
 * Draws one status line about a task, next to a button for the task's picture-in-picture view. The
 * line is announced to screen readers when it changes.
 */
import { taskProgressLine } from '../../../../../shared/tasks/progress-line.ts'
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { backgroundTaskNowLine } from '../../model/status.ts'
import { TaskPipButton, useTaskPipCurrent } from '../../task-view-toggle.tsx'
import styles from './sections.module.css'

interface CheckInProps {
  task: BackgroundTask
  tasks: readonly BackgroundTask[]
}

/** How the task is getting on, or what it wants of the user. */
export function CheckIn({ task, tasks }: CheckInProps) {
  const current = useTaskPipCurrent()
  // The progress line is worked out from the time of this render and nothing here starts a timer,
  // so it moves on only when something renders it again.
  const line =
    task.status === 'running' ? taskProgressLine(task, Date.now()) : backgroundTaskNowLine(task, tasks)
  return (
    <div className={styles.checkIn} data-waiting={task.status === 'waiting_for_input'}>
      <p role="status">{line}</p>
      <TaskPipButton task={task} current={current} />
    </div>
  )
}
