/*
 * Draws the row under an answer that says what is on the clipboard already and offers a button for
 * each further text to copy. The text that `useCopy` reports as copied decides which button shows
 * the check mark.
 */
import type { CopyTarget } from '../../../shared/answers/records.ts'
import { CheckIcon, CopyIcon } from '../../shared/icons/line-icons.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { useCopy } from '../controls/copy.ts'
import styles from './answer.module.css'
import { tableHtml } from './text/table-html.ts'

const COPIED_MS = 1600
const TOOLTIP_CHARS = 140

interface CopyBarProps {
  /** Jarn has put something on the clipboard already. */
  copied?: boolean
  /**
   * Trimmed before use, so a label of blanks also falls back to "On clipboard".
   */
  copiedLabel?: string
  copyTargets?: CopyTarget[]
}

export function CopyBar({ copied = false, copiedLabel = '', copyTargets = [] }: CopyBarProps) {
  const { copied: copiedText, copy } = useCopy(COPIED_MS)
  if (!copied && copyTargets.length === 0) return null
  return (
    <div className={styles.wrapRow}>
      {copied && (
        <span role="status" className={styles.onClipboard}>
          <CheckIcon strokeWidth={3} />
          {copiedLabel.trim() || 'On clipboard'}
        </span>
      )}
      {copyTargets.map(({ kind, label, text }) => {
        // Matched by text, which is also the React key, so the texts within one bar must differ.
        // Only tables get an HTML form as well.
        const marked = text === copiedText
        return (
          <Button
            key={text}
            small
            title={marked ? 'Copied' : text.slice(0, TOOLTIP_CHARS)}
            onClick={() => copy(text, kind === 'table' ? tableHtml(text) : undefined)}
          >
            {marked ? <CheckIcon /> : <CopyIcon width={11} height={11} />}
            {marked ? 'Copied' : label}
          </Button>
        )
      })}
    </div>
  )
}
