export interface PipeTable {
  header: string[]
  rows: string[][]
}

/** The cells of a row with its outer bars. A bar inside inline code or after a backslash belongs to the cell. */
function splitPipeRow(row: string): string[] {
  if (!/[`\\]/.test(row))
    return row
      .slice(1, -1)
      .split('|')
      .map((cell) => cell.trim())
  const cells = ['']
  let inCode = false
  for (const [token] of row.slice(1, -1).matchAll(/\\\||[\s\S]/g)) {
    if (token === '`') inCode = !inCode
    if (token === '|' && !inCode) cells.push('')
    else cells[cells.length - 1] += token.at(-1)!
  }
  return cells.map((cell) => cell.trim())
}

export function parsePipeTables(body: string): PipeTable[] {
  const runs: string[][][] = [[]]
  for (const line of body.split('\n').map((each) => each.trim())) {
    if (!/^\|.*\|$/.test(line)) runs.push([])
    else if (!/^[\s:|-]+$/.test(line)) runs.at(-1)!.push(splitPipeRow(line))
  }
  return runs.filter((rows) => rows.length >= 2).map(([header, ...rows]) => ({ header: header!, rows }))
}
