import type { Amount } from './amounts.ts'
import { columnIndex } from './cells.ts'

const PLAIN_FORMULA =
  /^=\s*(SUM|AVERAGE|MIN|MAX|COUNT)\(\s*\$?([A-Z]{1,3})\$?(\d+)\s*:\s*\$?([A-Z]{1,3})\$?(\d+)\s*\)\s*$/i

/** Without the last digits, in which a sum of decimals is off. */
const total = (values: readonly number[]): number =>
  Number(values.reduce((sum, value) => sum + value, 0).toPrecision(14))

const RESULTS: Readonly<Record<string, (values: readonly number[]) => number>> = {
  SUM: total,
  AVERAGE: (values) => total(values) / values.length,
  MIN: (values) => values.reduce((least, value) => Math.min(least, value)),
  MAX: (values) => values.reduce((most, value) => Math.max(most, value)),
  COUNT: (values) => values.length,
}

const ordered = (first: number, second: number) => (first < second ? [first, second] : [second, first])

/**
 * What a formula comes to that is one function over one range. Null for any other, and for a range with formulas or
 * without numbers.
 */
export function plainResult(
  formula: string,
  rows: readonly (readonly string[])[],
  amountAt: (row: number, column: number) => Amount | null,
): Amount | null {
  const [, name, fromColumn = '', fromRow, toColumn = '', toRow] = PLAIN_FORMULA.exec(formula) ?? []
  if (!name) return null
  const [top = 0, bottom = 0] = ordered(Number(fromRow) - 1, Number(toRow) - 1)
  const [left = 0, right = 0] = ordered(columnIndex(fromColumn), columnIndex(toColumn))
  const found: Amount[] = []
  for (const [row, cells] of rows.slice(top, bottom + 1).entries())
    for (const [column, cell] of cells.slice(left, right + 1).entries()) {
      if (cell.startsWith('=')) return null
      const amount = amountAt(top + row, left + column)
      if (amount) found.push(amount)
    }
  if (found.length === 0) return null
  const kind = name.toUpperCase()
  return {
    value: RESULTS[kind]!(found.map(({ value }) => value)),
    format: kind === 'COUNT' ? '' : (found.find(({ format }) => format)?.format ?? ''),
  }
}
