/*
 * Shows one task, looked up by id in the current list at each render, so a new list also refreshes
 * the open page. The card is keyed by the task's id, so its state doesn't carry over to another
 * task.
 */
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { BackIcon } from '../../shared/icons/glyphs.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './card/card.module.css'
import { BackgroundTaskCard } from './card/task-card.tsx'
import { useQueueRecheck } from './use-redraw-at.ts'

interface BackgroundTaskDetailsProps {
  taskId: string
  tasks: readonly BackgroundTask[]
  loaded: boolean
  loadError: string
  onBack(): void
}

/** The page of one task. */
export function BackgroundTaskDetails({
  taskId,
  tasks,
  loaded,
  loadError,
  onBack,
}: BackgroundTaskDetailsProps) {
  // Undefined before the list has come and after the task has left it; `loaded` tells the two
  // apart.
  const task = tasks.find(({ id }) => id === taskId)
  useQueueRecheck(tasks)
  return (
    <section className={styles.page} aria-label="Jarn task details">
      <Button small tone="plain" className={styles.back} onClick={onBack}>
        <BackIcon />
        Back to live projects
      </Button>
      <p role="status" className={text.note}>
        {loadError || (task ? '' : loaded ? 'This task is no longer available.' : 'Loading this task…')}
      </p>
      {task && <BackgroundTaskCard key={task.id} task={task} tasks={tasks} />}
    </section>
  )
}
