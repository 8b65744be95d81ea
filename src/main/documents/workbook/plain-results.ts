import type { Amount } from './amounts.ts'
import { colName, columnIndex } from './cells.ts'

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

/** A text such as "12.50 CR", which people take for a number and spreadsheets don't count. */
const looksLikeNumber = (text: string): boolean =>
  text.length < 30 && /\d/.test(text) && text.replace(/\P{L}/gu, '').length <= 3

const ordered = (first: number, second: number) => (first < second ? [first, second] : [second, first])

const decimalsOf = (format: string): number => /\.(0+)/.exec(format)?.[1]?.length ?? 0

export interface PlainResult {
  /** What the formula comes to; null when that isn't known. */
  amount: Amount | null
  /** Cells of its range that look like numbers, but are text. */
  uncounted: readonly string[]
}

const UNKNOWN: PlainResult = { amount: null, uncounted: [] }

/** Knows what one function over one range of numbers comes to, and no other formula. */
export function plainResult(
  formula: string,
  rows: readonly (readonly string[])[],
  amountAt: (row: number, column: number) => Amount | null,
): PlainResult {
  const [, name, fromColumn = '', fromRow, toColumn = '', toRow] = PLAIN_FORMULA.exec(formula) ?? []
  if (!name) return UNKNOWN
  const [top = 0, bottom = 0] = ordered(Number(fromRow) - 1, Number(toRow) - 1)
  const [left = 0, right = 0] = ordered(columnIndex(fromColumn), columnIndex(toColumn))
  const found: Amount[] = []
  const uncounted: string[] = []
  for (const [row, cells] of rows.slice(top, bottom + 1).entries())
    for (const [column, cell] of cells.slice(left, right + 1).entries()) {
      if (cell.startsWith('=')) return UNKNOWN
      const amount = amountAt(top + row, left + column)
      if (amount) found.push(amount)
      else if (top + row > 0 && looksLikeNumber(cell))
        uncounted.push(`${colName(left + column)}${top + row + 1}`)
    }
  if (found.length === 0 || uncounted.length > 0) return { amount: null, uncounted }
  const kind = name.toUpperCase()
  const value = RESULTS[kind]!(found.map((amount) => amount.value))
  const formats = found.map((amount) => amount.format).filter(Boolean)
  const [format = ''] = kind === 'COUNT' ? [] : formats.sort((a, b) => decimalsOf(b) - decimalsOf(a))
  return { amount: { value, format }, uncounted }
}
