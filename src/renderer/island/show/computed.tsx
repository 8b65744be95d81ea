// The components whose figures are computed from formulas.
import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { computedRows } from '../../../shared/answers/show/computed-rows.ts'
import { formatResult, NEUTRAL_GROUP } from '../../../shared/answers/show/format-number.ts'
import { evalExpr } from '../../../shared/answers/show/formula.ts'
import { dataTableOf } from '../../../shared/answers/visuals/tables.ts'
import { classNames } from '../../shared/class-names.ts'
import { BarList } from '../visuals/figures/bar-list.tsx'
import { DataTable } from '../visuals/tables/data-table.tsx'
import kit from '../visuals/visuals.module.css'
import { showColor } from './colors.ts'
import styles from './show.module.css'

const ROW_DELAY_MS = 70
/**
 * Accepts a formula or the start of a figure, such as "=", "-5" or "−€3.20", with either a hyphen
 * or a true minus sign. An empty cell does not match.
 */
const NUMERIC_CELL = /^(?:=|[-−]?[$€£¥]?[\d.,])/

/** A currency's sign stands before the figure, any other unit after it. */
function unitSides(unit = '') {
  const isCurrency = /^[$€£¥]$/.test(unit)
  // "$" gives a sign in front and two decimals, while "kg" goes behind with none. Without a unit
  // both sides are empty.
  return { before: isCurrency ? unit : '', after: isCurrency ? '' : unit, decimals: isCurrency ? 2 : 0 }
}

/**
 * Formats the values as one group, since a single fraction decides how all of them are written.
 */
function amountTexts(values: readonly number[], unit = ''): string[] {
  const texts = values.map((value) => formatResult(value, unitSides(unit).decimals))
  const areWhole = !texts.some((text) => text.includes('.'))
  // For euros, "1,200" beside "900" has its comma replaced by the neutral separator. Beside "3.50"
  // every text keeps its commas, so the two styles never mix in one set.
  return unit === '€' && areWhole ? texts.map((text) => text.replaceAll(',', NEUTRAL_GROUP)) : texts
}

/**
 * Evaluates one formula and formats it as a list of one, so a lone figure follows the same rules
 * as the bars.
 */
export function Value({ label, expr, unit }: PropsOf<'Value'>) {
  const { before, after } = unitSides(unit)
  return (
    <div className={classNames(kit.panel, kit.padded)}>
      <p className={kit.figure}>
        {before}
        {amountTexts([evalExpr(expr)], unit)}
        {after && <small className={styles.unit}> {after}</small>}
      </p>
      <p className={kit.sub}>{label}</p>
    </div>
  )
}

export function Bars({ items, unit }: PropsOf<'Bars'>) {
  const { before, after } = unitSides(unit)
  // Values, amounts and items share one index, so none of these lists may be filtered or sorted on
  // its own.
  const values = items.map(({ expr }) => evalExpr(expr))
  const amounts = amountTexts(values, unit)
  // The bar's length comes from the raw value and its caption from the formatted text. Trimming
  // removes the space that is left when no unit follows.
  const bars = items.map(({ label }, index) => ({
    label,
    value: values[index]!,
    figure: `${before}${amounts[index]} ${after}`.trim(),
    color: showColor(index),
  }))
  return <BarList bars={bars} />
}

export function Table({ columns, rows }: PropsOf<'Table'>) {
  // Rows with nothing but empty cells go before the formulas are computed. The rest also decide
  // which columns are numeric: they still hold the formulas as written, and one cell that is
  // missing or plain text makes its column non-numeric.
  const written = rows.filter((row) => row.some(Boolean))
  const table = dataTableOf({ kind: 'table', columns, rows: computedRows(written, columns) })
  if (table.rows.length === 0) return null
  return (
    <DataTable
      {...table}
      isNumeric={(column) => written.every((row) => NUMERIC_CELL.test(row[column] ?? ''))}
      renderLead={() => null}
      rowDelayMs={ROW_DELAY_MS}
    />
  )
}
