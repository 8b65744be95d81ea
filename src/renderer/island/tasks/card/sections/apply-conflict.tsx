/*
 * Tells the user that a task's changes were not applied, and lists each file in conflict as a fold
 * that opens to the user's lines and the task's. It draws nothing for a task without a conflict,
 * so the card can include it unconditionally.
 */
import type { BackgroundTask, ConflictFile } from '../../../../../shared/tasks/task.ts'
import { useCopy } from '../../../controls/copy.ts'
import { COPIED_MS, CodeBlock } from '../../../visuals/code/code-block.tsx'
import { Disclosure } from '../../disclosure.tsx'
import styles from './sections.module.css'

function BothVersions({ file: { path, yours, task } }: { file: ConflictFile }) {
  // `copied` is compared with the text itself, so the mark shows only while it equals the task's
  // version, the one that can be copied here.
  const { copied, copy } = useCopy(COPIED_MS)
  return (
    <Disclosure summary={path}>
      <div className={styles.versions}>
        <CodeBlock language="Yours" code={yours} />
        <CodeBlock language="From the task" code={task} copied={copied === task} onCopy={() => copy(task)} />
      </div>
    </Disclosure>
  )
}

/** Shows both versions of the lines that kept the changes from being applied. */
export function ApplyConflict({ task: { applyConflict } }: { task: BackgroundTask }) {
  if (!applyConflict) return null
  return (
    <section className={styles.notice} aria-label="Not applied">
      <p>
        Nothing was applied, because you changed the same lines while the task ran. Settle these lines in your
        project, then apply again.
      </p>
      {applyConflict.files.map((file) => (
        <BothVersions key={file.path} file={file} />
      ))}
    </section>
  )
}
