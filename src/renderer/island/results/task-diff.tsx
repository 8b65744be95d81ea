import { useMemo } from 'react'
import { parseTaskDiff } from '../../../shared/answers/results/task/diff.ts'
import textStyles from '../controls/text.module.css'
import { CodeDiff } from '../visuals/code/code-diff.tsx'
import kit from '../visuals/visuals.module.css'

/** The changes of a background task, file by file, for review. */
export function TaskDiff({ text }: { text: string }) {
  const { files, truncated } = useMemo(() => parseTaskDiff(text), [text])
  return (
    <section className={kit.stack} aria-label="File changes">
      {files.length === 0 && <p className={textStyles.note}>No file changes.</p>}
      {files.map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a diff may name one file twice
        <CodeDiff key={`${index} ${file.filename}`} numbered {...file} />
      ))}
      {truncated && (
        <p role="status" className={textStyles.note}>
          Diff preview limited to 24,000 characters and 600 lines. Counts cover the visible preview.
        </p>
      )}
    </section>
  )
}
