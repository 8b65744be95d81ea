/*
 * Draws events in the order given, as a list with a rail and an optional column of times. Titles
 * and details pass through the inline rich text renderer.
 */
import type { ComponentProps } from 'react'
import type { TimelineRow } from '../../../../shared/answers/visuals/lists.ts'
import { classNames } from '../../../shared/class-names.ts'
import { renderInlineRich } from '../../answer/text/rich-text.tsx'
import kit from '../visuals.module.css'
import styles from './timeline.module.css'

interface TimelineProps extends ComponentProps<'ol'> {
  /** `when` and `tone` are passed on for styling. */
  events: (TimelineRow & { when?: string; tone?: string })[]
  /**
   * Counts from the start; undefined shows all events, as slice then runs to the end.
   */
  visibleCount?: number
}

export function Timeline({ events, visibleCount, className, ...root }: TimelineProps) {
  const shown = events.slice(0, visibleCount)
  // One shown time gives every row a time cell, empty where it has none, which keeps the rows
  // alike. Hidden events don't count.
  const timed = shown.some(({ time }) => time)
  return (
    <ol
      className={classNames(kit.panel, kit.padded, styles.timeline, className)}
      data-slot="timeline"
      data-timed={timed}
      {...root}
    >
      {shown.map(({ id, title, time, detail, when, tone }) => (
        <li key={id} data-when={when} data-tone={tone === 'default' ? undefined : tone}>
          {timed && <span className={classNames(kit.mono, styles.time)}>{time}</span>}
          <span className={styles.rail} />
          <p>
            {renderInlineRich(title)}
            {detail && <small className={kit.sub}>{renderInlineRich(detail)}</small>}
          </p>
        </li>
      ))}
    </ol>
  )
}
