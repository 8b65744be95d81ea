/*
 * Lists the finished tasks inside a disclosure, each with the time of its last update and a row
 * that opens it. The finished ones are picked from the full list on each render, and an error from
 * loading is shown below the fold, where it can be read while the list is closed.
 */
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import text from '../../controls/text.module.css'
import { Disclosure } from '../disclosure.tsx'
import { backgroundTaskViews } from '../model/lists.ts'
import styles from './list.module.css'
import { shortDate } from './short-date.ts'
import { BackgroundTaskRow } from './task-row.tsx'

interface BackgroundTaskHistoryProps {
  tasks: readonly BackgroundTask[]
  loadError: string
  onOpen(id: string): void
}

/** The finished tasks, folded away. Each opens its page. */
export function BackgroundTaskHistory({ tasks, loadError, onOpen }: BackgroundTaskHistoryProps) {
  const { finished } = backgroundTaskViews(tasks)
  // An error keeps the section on the page even without finished tasks; the summary then says
  // "None yet".
  if (finished.length === 0 && !loadError) return null
  return (
    <section className={styles.history} aria-label="Finished Jarn tasks">
      <Disclosure
        summary="Jarn tasks"
        aside={finished.length > 0 ? `${finished.length} finished` : 'None yet'}
      >
        <ul>
          {finished.map((task) => (
            <li key={task.id}>
              <time dateTime={task.updatedAt}>{shortDate(task.updatedAt)}</time>
              <BackgroundTaskRow task={task} onOpen={onOpen} />
            </li>
          ))}
        </ul>
      </Disclosure>
      <p role="status" className={text.note}>
        {loadError}
      </p>
    </section>
  )
}
