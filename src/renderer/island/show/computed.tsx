// The components whose figures are computed from formulas.
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { formatNumber } from '../../../shared/answers/show/format-number.ts'
import { evalExpr } from '../../../shared/answers/show/formula.ts'
import { classNames } from '../../shared/class-names.ts'
import { BarList } from '../visuals/figures/bar-list.tsx'
import { DataTable } from '../visuals/tables/data-table.tsx'
import kit from '../visuals/visuals.module.css'
import { showColor } from './colors.ts'
import styles from './show.module.css'

const MAX_BARS = 6
const MAX_COLUMNS = 4
const MAX_ROWS = 8
const ROW_DELAY_MS = 70
const NUMERIC_CELL = /^(?:=|[-−]?[$€£¥]?[\d.,])/

/** A currency's sign stands before the figure, any other unit after it. */
function unitSides(unit = '') {
  const isCurrency = /^[$€£¥]$/.test(unit)
  return { before: isCurrency ? unit : '', after: isCurrency ? '' : unit }
}

export function Value({ label, expr, unit }: PropsOf<'Value'>) {
  const { before, after } = unitSides(unit)
  return (
    <div className={classNames(kit.panel, kit.padded)}>
      <p className={kit.figure}>
        {before}
        {formatNumber(evalExpr(expr))}
        {after && <small className={styles.unit}> {after}</small>}
      </p>
      <p className={kit.sub}>{label}</p>
    </div>
  )
}

export function Bars({ items, unit }: PropsOf<'Bars'>) {
  const { before, after } = unitSides(unit)
  const bars = items.slice(0, MAX_BARS).map(({ label, expr }, index) => {
    const value = evalExpr(expr)
    return {
      label,
      value,
      figure: `${before}${formatNumber(value)} ${after}`.trim(),
      color: showColor(index),
    }
  })
  return <BarList bars={bars} />
}

const computedCell = (cell: string) => (cell.startsWith('=') ? formatNumber(evalExpr(cell.slice(1))) : cell)

export function Table({ columns, rows }: PropsOf<'Table'>) {
  const written = rows
    .map((row) => row.slice(0, MAX_COLUMNS))
    .filter((row) => row.length > 0)
    .slice(0, MAX_ROWS)
  if (written.length === 0) return null
  return (
    <DataTable
      columns={columns.slice(0, MAX_COLUMNS)}
      rows={written.map((row) => row.map(computedCell))}
      isNumeric={(column) => written.every((row) => NUMERIC_CELL.test(row[column] ?? ''))}
      renderLead={() => null}
      rowDelayMs={ROW_DELAY_MS}
    />
  )
}
