import { setImmediate as nextTurn } from 'node:timers/promises'

const ROWS_PER_TURN = 200

/** One page in a browser's history. Times are in milliseconds since the epoch. */
export interface HistoryRow {
  url: string
  title?: string | null
  visits: number
  last: number
  browser?: string
}

export interface VisitRow {
  url: string
  at: number
}

/** One row for each address, with the title and browser of its latest visit. */
export function mergeByAddress<Row extends HistoryRow>(
  rows: readonly Row[],
  visitsOf: (a: number, b: number) => number,
): Row[] {
  const merged = new Map<string, Row>()
  for (const row of rows) {
    const held = merged.get(row.url)
    if (!held) merged.set(row.url, row)
    else {
      const [later, earlier] = row.last >= held.last ? [row, held] : [held, row]
      const visits = visitsOf(held.visits, row.visits)
      merged.set(row.url, { ...later, title: later.title || earlier.title, visits })
    }
  }
  return [...merged.values()]
}

/** Maps thousands of rows without blocking the main thread, and leaves out the null results. */
export async function mapRows<Row, Result>(
  rows: readonly Row[],
  convert: (row: Row) => Result | null,
): Promise<Result[]> {
  const results: Result[] = []
  for (const [at, row] of rows.entries()) {
    if (at % ROWS_PER_TURN === 0) await nextTurn()
    const result = convert(row)
    if (result !== null) results.push(result)
  }
  return results
}
