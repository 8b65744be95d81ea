import type { ReactNode } from 'react'
import type { ResultBlock } from '../../../shared/answers/results/records.ts'
import { CodeBlock } from '../visuals/code/code-block.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './results.module.css'

interface ResultBlocksProps {
  blocks: readonly ResultBlock[]
  /** Draws the marks and links of a line. */
  inline(text: string): ReactNode
}

/** The paragraphs, lists and code of a result. */
export function ResultBlocks({ blocks, inline }: ResultBlocksProps) {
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
