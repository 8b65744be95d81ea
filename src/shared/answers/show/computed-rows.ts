import { formatInColumn, NEUTRAL_GROUP, type Notation } from './format-number.ts'
import { evalExpr } from './formula.ts'

/** One figure, which a sign and a unit may surround, and no date such as "14.01.". */
const FIGURE = /^\D{0,5}(\d(?:[\d.,'’\s]*\d)?)(?!\.)\D*$/
/** Shows how thousands or fractions are separated, each by one mark, which excludes dates and most phone numbers. */
const SEPARATED = /^(?:[1-9]\d{0,2}([.,'’\s])\d{3}(?:\1\d{3})*(?:(?!\1)[.,]\d+)?|\d+[.,]\d+)$/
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

const figuresIn = (cells: readonly string[]): string[] =>
  cells.flatMap((cell) => (isFormula(cell) ? [] : (FIGURE.exec(cell.trim())?.[1] ?? [])))

const readingsOf = (figures: readonly string[], cells: readonly string[]) => {
  const formulas = cells.filter(isFormula)
  return figures.map((figure) => readNotation(figure, formulas))
}

/**
 * Where the column's own figures have no separators, those of the whole table count. `usual` separates the thousands if
 * these have none either.
 */
function notationOf(column: readonly string[], others: Partial<Notation>[], usual?: string): Notation {
  const own = readingsOf(figuresIn(column), column)
  const read = own.some(({ group, point }) => group || point) ? own : [...own, ...others]
  const written = read.map(({ group }) => group).filter((group) => group !== undefined)
  const point = read.find((each) => each.point)?.point ?? (written.includes('.') ? ',' : '.')
  const group = written.find((each) => each !== point) ?? usual ?? (point === ',' ? '.' : ',')
  const exact = own.length > 0 ? own : others
  return { group, point, decimals: Math.max(0, ...exact.map(({ decimals = 0 }) => decimals)) }
}

/** Computes the formulas of a table. Their results are written like the other figures of the column. */
export function computedRows(
  rows: readonly (readonly string[])[],
  headers: readonly string[] = [],
): string[][] {
  const width = Math.max(0, ...rows.map((row) => row.length))
  const cells = rows.flat()
  const separated = figuresIn(cells).filter((figure) => SEPARATED.test(figure))
  // The three decimals of "3.125 kg" say nothing about amounts.
  const others = readingsOf(separated, cells).filter(({ decimals = 0 }) => decimals < 3)
  const isInEuros = [...headers, ...cells].some((cell) => cell.includes('€'))
  const usual = isInEuros && separated.length === 0 ? NEUTRAL_GROUP : undefined
  const notations = Array.from({ length: width }, (_, column) =>
    notationOf(
      rows.flatMap((row) => row[column] ?? []),
      others,
      usual,
    ),
  )
  return rows.map((row) =>
    row.map((cell, column) =>
      isFormula(cell) ? formatInColumn(evalExpr(cell.slice(1)), notations[column]!) : cell,
    ),
  )
}
