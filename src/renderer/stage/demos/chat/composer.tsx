/*
 * Draws a still text field whose content comes wholly from its props, with a placeholder while the
 * text is empty.
 */
import { AudioLines, Mic, Plus } from 'lucide-react'
import styles from './composer.module.css'

const ONE_LINE_CHARS = 62

interface ComposerProps {
  text: string
  caret: boolean
}

const Caret = () => <i className={styles.caret} data-caret="" />

/** The chat's text field. It grows for a long text. */
export function Composer({ text, caret }: ComposerProps) {
  // A text of 62 characters stays on one line and one of 63 expands the field. A line break
  // expands it at any length.
  const isExpanded = text.length > ONE_LINE_CHARS || text.includes('\n')
  return (
    <div className={styles.composer} data-anchor="gpt-composer" data-expanded={isExpanded || undefined}>
      <Plus size={20} className={styles.plus} />
      <p className={styles.text}>
        {text}
        {caret && <Caret />}
        {!text && <span>Ask anything</span>}
      </p>
      <Mic size={19} className={styles.mic} />
      <b className={styles.voice}>
        <AudioLines size={17} />
      </b>
    </div>
  )
}
