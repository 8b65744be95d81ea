import { formatInColumn, type Notation } from './format-number.ts'
import { evalExpr } from './formula.ts'

/** One figure, which a sign and a unit may surround. */
const FIGURE = /^\D{0,5}(\d(?:[\d.,'’\s]*\d)?)\D*$/
const isFormula = (cell: string) => cell.startsWith('=')

function readNotation(figure: string, formulas: readonly string[]): Partial<Notation> {
  const marks = figure.match(/\D/g) ?? []
  const [first] = marks
  const last = marks.at(-1)
  if (!last) return figure.length > 3 ? { group: '' } : {}
  const at = figure.lastIndexOf(last)
  const [whole, fraction] = [figure.slice(0, at), figure.slice(at + 1)]
  if (first !== last) return { group: first, point: last, decimals: fraction.length }
  if (marks.length > 1 || !/[.,]/.test(last)) return { group: last }
  // "1.240" and "1,240" may be a thousand, or a little more than one. A formula has the figure without such marks.
  const isIn = (number: string) => formulas.some((formula) => formula.includes(number))
  const isThousand = isIn(whole + fraction) || (last === ',' && !isIn(`${whole}.${fraction}`))
  return isThousand && /^[1-9]\d{0,2}$/.test(whole) && fraction.length === 3
    ? { group: last }
    : { point: last, decimals: fraction.length, ...(whole.length > 3 && { group: '' }) }
}

function notationOf(cells: readonly string[]): Notation {
  const formulas = cells.filter(isFormula)
  const figures = cells.flatMap((cell) => FIGURE.exec(cell.trim())?.[1] ?? [])
  const read = figures.map((figure) => readNotation(figure, formulas))
  const written = read.map(({ group }) => group).filter((group) => group !== undefined)
  const point = read.find((each) => each.point)?.point ?? (written.includes('.') ? ',' : '.')
  const group = written.find((each) => each !== point) ?? (point === ',' ? '.' : ',')
  return { group, point, decimals: Math.max(0, ...read.map(({ decimals = 0 }) => decimals)) }
}

/** Computes the formulas of a table. Their results are written like the other figures of the column. */
export function computedRows(rows: readonly (readonly string[])[]): string[][] {
  const width = Math.max(0, ...rows.map((row) => row.length))
  const notations = Array.from({ length: width }, (_, column) =>
    notationOf(rows.flatMap((row) => row[column] ?? [])),
  )
  return rows.map((row) =>
    row.map((cell, column) =>
      isFormula(cell) ? formatInColumn(evalExpr(cell.slice(1)), notations[column]!) : cell,
    ),
  )
}
