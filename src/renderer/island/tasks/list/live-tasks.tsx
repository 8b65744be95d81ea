import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { backgroundTaskViews, backgroundTaskWaiting, groupBackgroundTasks } from '../model/lists.ts'
import type { TaskList } from '../use-background-tasks.ts'
import { useQueueRecheck } from '../use-redraw-at.ts'
import styles from './list.module.css'
import { BackgroundTaskRow } from './task-row.tsx'

/** The active tasks and those that have just completed. What waits for the user comes first. */
export function liveTasks({ tasks, justFinished }: TaskList): BackgroundTask[] {
  const { active, finished } = backgroundTaskViews(tasks)
  const fresh = justFinished.ids(Date.now())
  const isFresh = ({ id, dismissedAt }: BackgroundTask) => !dismissedAt && fresh.includes(id)
  return [
    ...active.filter(backgroundTaskWaiting),
    ...active.filter((task) => !backgroundTaskWaiting(task)),
    ...finished.filter(isFresh),
  ]
}

/** The rows of the live tasks. Those of one project stand together. */
export function LiveTasks({ list, onOpen }: { list: TaskList; onOpen(id: string): void }) {
  useQueueRecheck(list.tasks)
  return groupBackgroundTasks(liveTasks(list)).map((group) => (
    <div key={group[0]!.id} className={styles.group}>
      {group.map((task) => (
        <BackgroundTaskRow key={task.id} task={task} tasks={list.tasks} isLive onOpen={onOpen} />
      ))}
    </div>
  ))
}
