import { ATTRIBUTES } from './markup.ts'

const COLUMNS_MAX = 50
const CELL = new RegExp(`<t[dh](?=[\\s>])(${ATTRIBUTES})>`, 'gi')
const CELL_END = /<\/?(?:t[dhr]|tbody|thead|tfoot)(?=[\s>])/i

interface Cell {
  html: string
  columns: number
  rows: number
}

/** A cell ends where the next one begins, because a page may leave out the closing tags. */
function cellsOf(row: string): Cell[] {
  return [...row.matchAll(CELL)].map(({ 0: tag, 1: attributes = '', index }) => {
    const [html = ''] = row.slice(index + tag.length).split(CELL_END, 1)
    const span = (side: string) =>
      Number(new RegExp(String.raw`\s${side}span\s*=\s*["']?(\d+)`, 'i').exec(attributes)?.[1]) || 1
    return { html, columns: Math.min(span('col'), COLUMNS_MAX), rows: span('row') }
  })
}

/** The markup of a table's cells. A cell that spans columns or rows is in each of them, unless it is alone in its row. */
export function* tableRows(table: string): Generator<string[]> {
  const above: { html: string; rows: number }[] = []
  // A small table could otherwise ask for billions of copies.
  let room = 4 * table.length
  const isRepeated = (html: string) => {
    room -= html.length + 10
    return room > 0
  }
  for (const row of table.split(/<tr(?=[\s>])/i)) {
    const own = cellsOf(row)
    if (own.length === 0) continue
    const cells: string[] = []
    for (let next = 0; next < own.length || above[cells.length]?.rows; ) {
      const spanning = above[cells.length]
      if (spanning?.rows) {
        spanning.rows = isRepeated(spanning.html) ? spanning.rows - 1 : 0
        cells.push(spanning.html)
        continue
      }
      const { html, columns, rows } = own[next++]!
      const isAlone = own.length === 1 && cells.length === 0
      for (let column = 0; column === 0 || (column < columns && !isAlone && isRepeated(html)); column++) {
        above[cells.length] = { html, rows: rows - 1 }
        cells.push(html)
      }
    }
    yield cells
  }
}
