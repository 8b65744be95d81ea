// biome-ignore-all lint/suspicious/noArrayIndexKey: rows and cells have no identity but their position
import type { ComponentProps, ReactNode } from 'react'
import { stripLabelMarks } from '../../../../shared/speech/markdown.ts'
import { classNames } from '../../../shared/class-names.ts'
import { renderInlineRich } from '../../answer/text/rich-text.tsx'
import kit from '../visuals.module.css'
import { cellWidth } from './cell-width.ts'
import styles from './tables.module.css'

/**
 * The cap on delayed rows bounds the whole entrance: at this pace the last row starts after at
 * most 12 × 80 = 960 ms.
 */
const ROW_DELAY_MS = 80
/** The rows after these appear together with the last of them. */
const DELAYED_ROWS = 12
/** An amount with at most a short unit, such as "$1,200", "−3.5%" or "12 kg". */
const FIGURE = /^[~≈<>]?[-−+]?[$€£¥]?\d[\d,.]*\s?[%°\p{L}/]{0,4}$/u
/**
 * Matches an empty cell as well as a lone dash, so a gap in a column of figures does not turn it
 * into a column of text.
 */
const PLACEHOLDER = /^[-–—]?$/

/**
 * The first column never counts as figures, and a column with only placeholders does not either.
 * The cells "12 kg", "–" and "$1,200" make a figure column, while a single "n/a" among them makes
 * it text.
 */
function isFigureColumn(rows: string[][], column: number): boolean {
  const cells = rows
    .map((row) => stripLabelMarks(row[column] ?? ''))
    .filter((cell) => !PLACEHOLDER.test(cell))
  return column > 0 && cells.length > 0 && cells.every((cell) => FIGURE.test(cell))
}

/**
 * Spreading the string splits it by code points, so an emoji at the start is not cut into half a
 * surrogate pair. An empty cell gives undefined and leaves the circle blank.
 */
const avatar = (firstCell: string) => (
  <span className={styles.avatar} aria-hidden="true">
    {[...firstCell.trim()][0]}
  </span>
)

interface DataTableProps extends ComponentProps<'div'> {
  columns: string[]
  rows: string[][]
  /** How many rows were left out. */
  more?: number
  /** A new value replays the rows' entrance. */
  cycle?: string
  /**
   * Fills an extra cell before the first column, for which the header row has an empty cell of its
   * own.
   */
  renderLead?(firstCell: string, index: number): ReactNode
  isNumeric?(column: number): boolean
  rowDelayMs?: number
}

export function DataTable(props: DataTableProps) {
  const { columns, rows, more = 0, cycle, renderLead = avatar, className, ...others } = props
  // The default for `isNumeric` reads `rows`, and a caller's function replaces it for every
  // column. What is left in `root` are attributes of the div.
  const { isNumeric = (column) => isFigureColumn(rows, column), rowDelayMs = ROW_DELAY_MS, ...root } = others
  // The longest row counts as well as the header: two columns and a row of three cells give a
  // table of three, so no cell is lost.
  const count = Math.max(columns.length, ...rows.map((row) => row.length))
  // Decided once per column and used for header and body alike, so both carry the same alignment
  // mark.
  const numeric = Array.from({ length: count }, (_, column) => isNumeric(column))
  // Walks over the columns and not over the texts, so a short row is filled up with empty cells
  // and the grid stays whole.
  const cellsOf = (Cell: 'th' | 'td', texts: string[]) =>
    numeric.map((isFigure, column) => (
      <Cell key={column} data-numeric={isFigure} style={cellWidth(texts[column] ?? '', count)}>
        {renderInlineRich(texts[column] ?? '')}
      </Cell>
    ))
  return (
    <div
      className={classNames(kit.panel, kit.tableScroller, styles.data, className)}
      data-slot="data-table"
      {...root}
    >
      <table>
        {columns.some(Boolean) && (
          <thead>
            <tr>
              <td />
              {cellsOf('th', columns)}
            </tr>
          </thead>
        )}
        <tbody key={cycle}>
          {rows.map((row, index) => (
            <tr
              key={index}
              className={kit.enter}
              style={{ animationDelay: `${Math.min(index, DELAYED_ROWS) * rowDelayMs}ms` }}
            >
              <td>{renderLead(row[0] ?? '', index)}</td>
              {cellsOf('td', row)}
            </tr>
          ))}
        </tbody>
      </table>
      {more > 0 && <p className={kit.sub}>{more} more</p>}
    </div>
  )
}
