import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { classNames } from '../../../../shared/class-names.ts'
import text from '../../../controls/text.module.css'
import kit from '../../../visuals/visuals.module.css'
import { backgroundTaskEvidence } from '../../model/evidence.ts'
import styles from './sections.module.css'

/** The commands that the task ran and the pages that it opened, with their results. */
export function TaskEvidence({ task }: { task: BackgroundTask }) {
  const items = backgroundTaskEvidence(task)
  if (items.length === 0) return null
  return (
    <section className={styles.section} aria-label="What it ran">
      <h3>What it ran</h3>
      <ul className={classNames(kit.panel, kit.rows)}>
        {items.map(({ label, detail, warning }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two runs may have the same words
          <li key={index} className={styles.evidence}>
            <code className={text.oneLine} title={label}>
              {label}
            </code>
            <small className={text.oneLine} data-warning={warning} title={detail}>
              {detail}
            </small>
          </li>
        ))}
      </ul>
    </section>
  )
}
