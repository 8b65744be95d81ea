// biome-ignore-all lint/suspicious/noArrayIndexKey: rows and cells have no identity but their position
import { Lock } from 'lucide-react'
import type { CSSProperties } from 'react'
import { siSupabase } from 'simple-icons'
import type { SecureTableView } from '../../../../shared/answers/visuals/tables.ts'
import styles from './secure-table.module.css'

/**
 * Allows at most two characters before the first digit and only a percent sign after the number.
 * "$420.00" passes, "12 kg" does not.
 */
const FIGURE = /^\D{0,2}\d[\d., ]*%?$/

/** The widest column takes the room that is left. A last column of figures is right-aligned. */
export function secureColumns({ columns, rows }: Pick<SecureTableView, 'columns' | 'rows'>) {
  // Widths are counted in characters, from the header and every cell below it. A row that is too
  // short counts as 0 there.
  const widths = columns.map((header, index) =>
    Math.max(header.length, ...rows.map(({ cells }) => cells[index]?.length ?? 0)),
  )
  // When several columns are equally wide, indexOf picks the first, so exactly one column
  // stretches.
  const flexible = widths.indexOf(Math.max(...widths))
  const last = columns.length - 1
  // With the headers "item" and "sum" and the row "a long item name", "$420.00" the widths are 16
  // and 7. The first column becomes `minmax(0, 1fr)`, the second `calc(7ch + 3px)`, and the tail
  // is numeric. If the last column is the widest, it stretches and is not treated as a numeric
  // tail, whatever it holds.
  return {
    template: widths
      .map((width, index) => (index === flexible ? 'minmax(0, 1fr)' : `calc(${width}ch + 3px)`))
      .join(' '),
    numericTail: last !== flexible && rows.every(({ cells }) => FIGURE.test(cells[last] ?? '')),
  }
}

const SupabaseMark = ({ size = 14 }: { size?: number }) => (
  <svg width={size} height={size} viewBox="0 0 24 24" fill={`#${siSupabase.hex}`} aria-hidden="true">
    <path d={siSupabase.path} />
  </svg>
)

/** Shows which rows of a table a row rule hides from the viewer. */
export function SecureTable({ secure }: { secure: SecureTableView }) {
  // `hidden` is taken from the view as given and is not counted from the rows here.
  const { name, columns, rows, viewer, rule, hidden } = secure
  const { template, numericTail } = secureColumns(secure)
  // Gives each hidden row its place among the hidden ones, for the style sheet. The lookup goes by
  // object identity, so the filtered list must hold the same row objects. Rows that are mine,
  // hidden, hidden get -1, 0 and 1.
  const hiddenRows = rows.filter(({ mine }) => !mine)
  const cellsOf = (cells: string[]) => cells.map((cell, index) => <span key={index}>{cell}</span>)
  return (
    <div
      className={styles.table}
      style={{ '--columns': template } as CSSProperties}
      data-slot="secure-table"
      data-numeric-tail={numericTail}
    >
      <div className={styles.band}>
        <SupabaseMark />
        <strong>{name}</strong>
        {hidden} of {rows.length} rows hidden
      </div>
      <div className={styles.row} data-kind="header">
        <i />
        {cellsOf(columns)}
      </div>
      {rows.map((row, index) => (
        <div
          key={index}
          className={styles.row}
          style={{ '--hidden-index': hiddenRows.indexOf(row) } as CSSProperties}
          data-kind={row.mine ? 'mine' : 'hidden'}
        >
          {row.mine ? <i /> : <Lock size={10} role="img" aria-label="Hidden row" />}
          {cellsOf(row.cells)}
        </div>
      ))}
      <p className={styles.rule}>
        <Lock size={10} aria-hidden="true" /> Signed in as <code>{viewer}</code>. {rule}
      </p>
    </div>
  )
}
