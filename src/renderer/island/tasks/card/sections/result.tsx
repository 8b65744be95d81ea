import { useMemo } from 'react'
import type { ResultArtifact, ResultBlock } from '../../../../../shared/answers/results/records.ts'
import { parseTaskResult } from '../../../../../shared/answers/results/task/result.ts'
import { TaskInline } from '../../../results/inline.tsx'
import { CodeBlock } from '../../../visuals/code/code-block.tsx'
import kit from '../../../visuals/visuals.module.css'
import styles from './sections.module.css'

interface TaskResultProps {
  text: string
  /** What relative paths in the text start from. */
  root?: string
  onOpenFile(path: string): void
}

/** What the task came to, in the worker's words. The text can hold anything, so it is never read as markup. */
export function TaskResult({ text, root, onOpenFile }: TaskResultProps) {
  const { blocks } = useMemo(() => parseTaskResult(text, root), [text, root])
  const open = ({ kind, target }: ResultArtifact) =>
    kind === 'web' ? void window.jarn.openUrl(target) : onOpenFile(target)
  const inline = (line: string) => <TaskInline text={line} artifactRoot={root} onOpen={open} />

  function block(each: ResultBlock) {
    switch (each.kind) {
      case 'code':
        return <CodeBlock language={each.language} code={each.text} />
      case 'heading':
        return <h3>{inline(each.text)}</h3>
      case 'bullet':
        return (
          <p className={styles.bullet} data-marker={each.marker ?? '•'}>
            {inline(each.text)}
          </p>
        )
      default:
        return <p>{inline(each.text)}</p>
    }
  }
  return (
    <div className={styles.result}>
      {blocks.map((each, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks of one text have no identity but their position
        <div key={index} className={kit.stack}>
          {block(each)}
        </div>
      ))}
    </div>
  )
}
