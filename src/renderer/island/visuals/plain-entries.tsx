// biome-ignore-all lint/suspicious/noArrayIndexKey: a visual's entries have no identity but their position
import type { AnswerVisual } from '../../../shared/answers/records.ts'
import { cellText } from '../../../shared/answers/visuals/fields.ts'
import { barsOf } from '../../../shared/answers/visuals/figures.ts'
import { isPlainObject } from '../../../shared/util/json.ts'
import { renderInlineRich } from '../answer/text/rich-text.tsx'
import { barFigure } from './labels.ts'
import styles from './visuals.module.css'

interface Entry {
  label: string
  sub: string
}

/** Reads the entries of any list-shaped visual as a label with a second line. */
export function entriesOf(visual: AnswerVisual): Entry[] {
  // Bars go first, so that their second line is the same figure a chart would print.
  const bars = barsOf(visual)
  if (bars) return bars.map((bar) => ({ label: bar.label, sub: barFigure(bar) }))
  // The first of these keys that holds an array wins, even an empty one. Without such a key there
  // are no entries.
  const list: unknown[] =
    ['items', 'events', 'rows', 'nodes'].map((key) => visual[key]).find(Array.isArray) ?? []
  return list
    .map((entry) => {
      // The first part becomes the label and the rest the second line, so the order matters. An
      // object with title "Launch", time "9:00" and detail "Beta" gives those three parts in that
      // order. A bare value or an array row is flattened to a list of cells, whose first cell is
      // the label.
      const parts = isPlainObject(entry)
        ? [
            entry.label ?? entry.title,
            entry.time,
            entry.sub ?? entry.meta ?? entry.detail ?? entry.value,
            entry.pill,
          ]
        : [entry].flat()
      // The default covers an empty row, which the last filter then removes along with other
      // entries without a label.
      const [label = '', ...others] = parts.map((part) => cellText(part))
      return { label, sub: others.filter(Boolean).join(' · ') }
    })
    .filter(({ label }) => label)
}

interface PlainEntriesProps {
  entries: Entry[]
  /** How many further entries were left out. */
  more: number
  /**
   * Passed on as a data attribute for styling; the element is an ordered list either way.
   */
  numbered: boolean
}

export function PlainEntries({ entries, more, numbered }: PlainEntriesProps) {
  return (
    <ol className={styles.entries} data-numbered={numbered}>
      {entries.map(({ label, sub }, index) => (
        <li key={index}>
          <div>
            {renderInlineRich(label)}
            {sub && <small>{renderInlineRich(sub)}</small>}
          </div>
        </li>
      ))}
      {more > 0 && (
        <li>
          <small>and {more} more</small>
        </li>
      )}
    </ol>
  )
}
