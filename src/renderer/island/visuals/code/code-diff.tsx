// biome-ignore-all lint/suspicious/noArrayIndexKey: a diff's lines have no identity but their position
import type { ComponentProps } from 'react'
import type { DiffLine, DiffView } from '../../../../shared/answers/visuals/code.ts'
import { classNames } from '../../../shared/class-names.ts'
import text from '../../controls/text.module.css'
import kit from '../visuals.module.css'
import styles from './code.module.css'
import { HeadedPanel } from './code-block.tsx'

/**
 * The sign is drawn apart from the line's text and hidden from screen readers, which get
 * spokenLead in a numbered diff.
 */
const GUTTER = { added: '+', removed: '−', context: '' }
/**
 * The line at index 3 starts after 180 ms; from index 16 on, each starts after 960 ms, so a long
 * diff does not keep the reader waiting.
 */
const LINE_DELAY_MS = 60
/** The lines after these appear together with the last of them. */
const DELAYED_LINES = 16

function spokenLead({ kind, hunk, oldLine, newLine }: DiffLine): string {
  if (kind === 'added') return `Added line ${newLine ?? ''}: `
  if (kind === 'removed') return `Removed line ${oldLine ?? ''}: `
  // Context lines get here, and only those that are marked as a hunk have a lead.
  return hunk ? 'Hunk: ' : ''
}

interface CodeDiffProps extends DiffView, ComponentProps<'div'> {
  /** A new value replays the lines' entrance. */
  cycle?: number
  /** For a review: with line numbers, in a scrolling area, and without an entrance. */
  numbered?: boolean
}

/**
 * The cycle is the key of the element around the lines, so a new value makes React build them
 * anew, which restarts their style sheet animation. Numbered lines lack the entrance class, so the
 * delay they still carry has nothing to hold back.
 */
export function CodeDiff(props: CodeDiffProps) {
  const { filename, additions, deletions, lines, cycle, numbered = false, ...box } = props
  const head = (
    <>
      <span className={classNames(kit.mono, kit.grow, text.oneLine)} title={filename}>
        {filename}
      </span>
      <span className={classNames(kit.mono, styles.counts)}>
        <span>+{additions}</span> <span>−{deletions}</span>
      </span>
    </>
  )
  // The tab stop lets the keyboard reach and scroll the area, and the label tells a screen reader
  // which file it is in. When not numbered this is false, and spreading it adds nothing.
  const region = numbered && { role: 'region', tabIndex: 0, 'aria-label': `${filename} diff` }
  return (
    <HeadedPanel head={head} data-slot="code-diff" {...box}>
      <div key={cycle} className={styles.diff} data-numbered={numbered} {...region}>
        {lines.map((line, index) => (
          <div
            key={index}
            className={numbered ? undefined : kit.enter}
            style={{ animationDelay: `${Math.min(index, DELAYED_LINES) * LINE_DELAY_MS}ms` }}
            data-kind={line.kind}
            data-hunk={line.hunk}
          >
            {numbered && (
              <>
                <span className={text.spokenOnly}>{spokenLead(line)}</span>
                <i aria-hidden="true">{line.oldLine}</i>
                <i aria-hidden="true">{line.newLine}</i>
              </>
            )}
            <b aria-hidden="true">{GUTTER[line.kind]}</b>
            <span>{line.text}</span>
          </div>
        ))}
      </div>
    </HeadedPanel>
  )
}
