/** A piece of text on a page. `y` is its baseline, counted from the top. */
export interface Piece {
  text: string
  x: number
  y: number
  width: number
  height: number
}

/** Pieces that follow each other on one line. `order` is their place in the file. */
interface Segment extends Piece {
  order: number
}

const COLUMN_LINES_MIN = 3
const COLUMN_CHARS_MIN = 20
const PARAGRAPH_CHARS = 60

const right = ({ x, width }: Piece): number => x + width
const middle = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
const endsInNumber = (text: string) => /\d[.,]?\d*[-+]?$/.test(text)
const beginsNumber = (text: string) => /^[-+($€£]?\d/.test(text)
const endsInCents = (text: string) => /\d[.,]\d\d[-+]?$/.test(text)
const hasCents = (text: string) => /\d[.,]\d\d\D*$/.test(text)
const isRightToLeft = ({ text }: Piece) => /[\u0590-\u08ff]/.test(text)
const hasLeftToRight = ({ text }: Piece) => /[\p{Script=Latin}\d]/u.test(text)

/** Whether a gap between two pieces separates two cells, and not two words. */
function separates(before: Piece, next: Piece): boolean {
  const gap = (next.x - right(before)) / Math.min(before.height, next.height)
  if (!endsInNumber(before.text) || !beginsNumber(next.text)) return gap > 1
  // Narrow columns of money are no further apart than words.
  return gap > (endsInCents(before.text) ? 0.1 : 0.5)
}

/** Reverses each run of the pieces that begins and ends with one of this kind, and has none of the `others`. */
function withRunsReversed(
  pieces: readonly Piece[],
  isKind: (piece: Piece) => boolean,
  isOther: (piece: Piece) => boolean,
): Piece[] {
  const runs: Piece[][] = []
  for (const piece of pieces) {
    const last = runs.at(-1)
    if (last && isKind(last[0]!) && !isOther(piece)) last.push(piece)
    else runs.push([piece])
  }
  return runs.flatMap((run) => {
    const end = run.findLastIndex(isKind) + 1
    return [...run.slice(0, end).reverse(), ...run.slice(end)]
  })
}

/** Arabic and Hebrew are read from the right, and the numbers and names in them from the left. */
function inReadingOrder(pieces: readonly Piece[]): readonly Piece[] {
  const fromRight = pieces.filter(isRightToLeft).length
  if (fromRight === 0) return pieces
  return fromRight >= pieces.filter(hasLeftToRight).length
    ? withRunsReversed(pieces.toReversed(), hasLeftToRight, isRightToLeft)
    : withRunsReversed(pieces, isRightToLeft, hasLeftToRight)
}

function joined(group: readonly Piece[]): string {
  const pieces = inReadingOrder(group)
  return pieces.reduce((text, piece, at) => {
    const before = pieces[at - 1]
    const gap = before && Math.max(piece.x, before.x) - Math.min(right(piece), right(before))
    const isApart = gap !== undefined && gap > 0.1 * piece.height
    return text + (isApart && !/\s$/.test(text) && !/^\s/.test(piece.text) ? ' ' : '') + piece.text
  }, '')
}

function grouped<Each extends Piece>(
  pieces: readonly Each[],
  isApart: (before: Piece, next: Piece) => boolean,
): Each[][] {
  const groups: Each[][] = []
  for (const piece of pieces) {
    const before = groups.at(-1)?.at(-1)
    if (before && !isApart(before, piece)) groups.at(-1)!.push(piece)
    else groups.push([piece])
  }
  return groups
}

/** Splits at a gap wider than between words, when a cell of a line nearby begins or ends where the rest does. */
function splitByColumns<Each extends Piece>(
  group: readonly Each[],
  cells: readonly (readonly Piece[])[],
): Each[][] {
  const parts: Each[][] = []
  for (const run of grouped(group, (before, next) => next.x - right(before) > 0.5 * next.height)) {
    const { x, y, height } = run[0]!
    const end = right(run.at(-1)!)
    const before = parts.at(-1)?.at(-1)
    const isNear = (a: number, b: number) => Math.abs(a - b) < 0.1 * height
    const isInColumnOf = (cell: readonly Piece[]) => {
      const distance = Math.abs(cell[0]!.y - y) / height
      // A line of prose that begins before the gap says nothing about it.
      const isBehindGap = before !== undefined && cell[0]!.x > right(before)
      const isAligned = isNear(cell[0]!.x, x) || isNear(right(cell.at(-1)!), end)
      return isBehindGap && isAligned && distance > 0.5 && distance < 4
    }
    if (before && !cells.some(isInColumnOf)) parts.at(-1)!.push(...run)
    else parts.push(run)
  }
  return parts
}

/** Joins the pieces on each baseline to the texts of cells and lines. */
function segmentsOf(pieces: readonly Piece[]): Segment[] {
  const lines: (Piece & { order: number })[][] = []
  const ordered = pieces.map((piece, order) => ({ ...piece, order }))
  for (const piece of ordered.toSorted((a, b) => a.y - b.y)) {
    const [first] = lines.at(-1) ?? []
    if (first && piece.y - first.y < 0.4 * Math.min(first.height, piece.height)) lines.at(-1)!.push(piece)
    else lines.push([piece])
  }
  const cells = lines.map((line) =>
    grouped(
      line.sort((a, b) => a.x - b.x),
      separates,
    ),
  )
  const inColumns = cells.flatMap((groups) => groups.slice(1))
  return lines.flatMap((line, at) => {
    const groups = cells[at]!.flatMap((group) => splitByColumns(group, inColumns))
    return groups.map((group) => {
      const [first] = group
      const height = Math.max(...group.map((piece) => piece.height))
      const width = Math.max(...group.map(right)) - first!.x
      const order = Math.min(...group.map((piece) => piece.order))
      return { ...first!, y: line[0]!.y, text: joined(group).trim(), width, height, order }
    })
  })
}

const isProse = (segments: readonly Segment[]): boolean =>
  segments.length >= COLUMN_LINES_MIN && middle(segments.map(({ text }) => text.length)) >= COLUMN_CHARS_MIN

/**
 * Splits the segments where a column of prose begins beside another one: the file holds it after that one, but it begins
 * higher up. Returns what to read in turn, or null when there is none.
 */
function proseColumns(segments: readonly Segment[]): Segment[][] | null {
  const inOrder = segments.toSorted((a, b) => a.order - b.order)
  for (const [at, first] of inOrder.entries()) {
    const last = inOrder[at - 1]
    if (!last || first.y > last.y - 2 * first.height) continue
    const edge = first.x - 3 * first.height
    const end = inOrder.findIndex(
      (each, index) => index > at && (each.x < edge || each.y < first.y - each.height),
    )
    const column = inOrder.slice(at, end < 0 ? undefined : end)
    const gutter = Math.min(...column.map(({ x }) => x))
    if (!isProse(column)) continue

    const crossing = segments.filter((each) => each.x < gutter && right(each) > gutter)
    // The right half of a table that stands above both columns.
    const before = segments.filter((each) => each.x >= gutter && each.order < first.order)
    const higher = [...crossing, ...before].map(({ y }) => y).filter((y) => y < first.y)
    const top = Math.max(Number.NEGATIVE_INFINITY, ...higher)
    const bottom = Math.min(
      Number.POSITIVE_INFINITY,
      ...crossing.map(({ y }) => y).filter((y) => y > first.y),
    )
    const lastY = Math.max(...column.map(({ y }) => y))
    const isBeside = ({ y, order }: Segment) =>
      y > top && y < bottom && (order <= column.at(-1)!.order || y <= lastY)
    const beside = segments.filter(isBeside)
    const left = beside.filter((each) => each.x < gutter)
    if (!isProse(left.filter(({ y }) => y >= first.y - first.height && y <= lastY + first.height))) continue
    const others = segments.filter((each) => !isBeside(each))
    return [
      others.filter(({ y }) => y <= top),
      left,
      beside.filter((each) => each.x >= gutter),
      others.filter(({ y }) => y > top),
    ]
  }
  return null
}

type Row = Segment[]

/** The segments whose heights overlap. The lines of a cell can stand above and below the middle of its row. */
function rowsOf(segments: readonly Segment[]): Row[] {
  const rows: Row[] = []
  for (const segment of segments.toSorted((a, b) => a.y - b.y)) {
    const last = rows.at(-1)
    const lowest = Math.max(...(last ?? []).map(({ y }) => y))
    if (last && lowest > segment.y - 0.75 * segment.height) last.push(segment)
    else rows.push([segment])
  }
  return rows
}

interface Column {
  from: number
  to: number
  rows: ReadonlySet<Row>
}

/** Whether the last column holds only the heading of the next, whose amounts end further right. */
function isHeadingOf(columns: readonly Column[], { from, to, rows }: Column): boolean {
  const [heading, ...others] = columns.at(-1)?.rows ?? []
  if (!heading || others.length > 0 || rows.has(heading)) return false
  // The only debit above some credits is no heading.
  if (heading.some(({ text }) => /\d/.test(text))) return false
  const cells = [...rows].flatMap((row) => row.filter((cell) => cell.x >= from && right(cell) <= to))
  if (cells.some((cell) => cell.y < heading[0]!.y || to - right(cell) > 0.2 * cell.height)) return false
  // Amounts of one width can also stand on the left, with every heading in the middle of its column.
  const isInMiddle = columns.at(-2)?.rows.has(heading) === false
  const isOneWidth = cells.every((cell) => cell.x - from < 0.2 * cell.height)
  return !isOneWidth || (!isInMiddle && cells.every(({ text }) => hasCents(text)))
}

/** The columns that the rows fill. A text joins no two columns that another row keeps apart. */
function columnsOf(rows: readonly Row[]): Column[] {
  const columns: Column[] = []
  const cells = rows.flatMap((row) => (row.length > 1 ? row.map((segment) => ({ row, segment })) : []))
  for (const { row, segment } of cells.toSorted((a, b) => a.segment.width - b.segment.width)) {
    const touched = columns.filter(({ from, to }) => segment.x < to && right(segment) > from)
    const filled = touched.flatMap((column) => [...column.rows])
    const all = new Set(filled)
    if (all.size < filled.length) continue
    for (const column of touched) columns.splice(columns.indexOf(column), 1)
    columns.push({
      from: Math.min(segment.x, ...touched.map(({ from }) => from)),
      to: Math.max(right(segment), ...touched.map(({ to }) => to)),
      rows: all.add(row),
    })
  }
  const whole: Column[] = []
  for (const column of columns.sort((a, b) => a.from - b.from)) {
    const heading = isHeadingOf(whole, column) ? whole.pop() : undefined
    const rows = new Set([...(heading?.rows ?? []), ...column.rows])
    whole.push({ from: heading?.from ?? column.from, to: column.to, rows })
  }
  return whole
}

const isParagraph = (row: Row): boolean => row.length === 1 && row[0]!.text.length >= PARAGRAPH_CHARS

/** A line for each row. Where the rows form a table, each value stands in the place of its column. */
function tableLines(rows: readonly Row[]): string[] {
  if (rows.every((row) => row.length === 1)) return rows.map(([only]) => only!.text)
  const columns = columnsOf(rows)
  const columnOf = (segment: Segment) => {
    const found = columns.findIndex(({ from, to }) => segment.x < to && right(segment) > from)
    return Math.max(0, found)
  }
  return rows.map((row) => {
    const cells: string[] = []
    for (const segment of row.toSorted((a, b) => a.y - b.y || a.x - b.x)) {
      const column = columnOf(segment)
      cells[column] = cells[column] ? `${cells[column]} ${segment.text}` : segment.text
    }
    return Array.from(cells, (cell = '') => cell).join(' | ')
  })
}

function linesOf(segments: readonly Segment[]): string[] {
  const parts = proseColumns(segments)
  if (parts) return parts.flatMap(linesOf)
  const lines: string[] = []
  let table: Row[] = []
  const endTable = () => {
    lines.push(...tableLines(table))
    table = []
  }
  const rows = rowsOf(segments)
  const gaps = rows.map(([first], at) => first!.y - (rows[at - 1]?.[0]?.y ?? 0))
  const usualGap = middle(gaps.slice(1))
  for (const [at, row] of rows.entries()) {
    const isApart = row.length === 1 && gaps[at]! > 1.4 * usualGap
    if (isApart || isParagraph(row)) endTable()
    if (isParagraph(row)) lines.push(row[0]!.text)
    else table.push(row)
  }
  endTable()
  return lines
}

/** The text of a page as people read it: rows stay rows, and columns of prose follow each other. */
export const pageText = (pieces: readonly Piece[]): string =>
  linesOf(segmentsOf(pieces.filter(({ text }) => text.trim() !== ''))).join('\n')
