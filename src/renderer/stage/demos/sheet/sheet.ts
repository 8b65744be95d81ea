/** How a cell is shown. "target" is the total that Jarn repairs. */
type CellKind =
  'header' | 'label' | 'num' | 'muted' | 'pos' | 'region-west' | 'region-east' | 'target' | 'plain'

export interface Cell {
  kind: CellKind
  text: string
}

/** The widths of the columns A to F. */
export const COLUMNS = [190, 130, 150, 150, 130, 166]

/**
 * Builds a row from "kind|text" strings. The cast is unchecked, so a misspelt kind compiles and
 * ends up as a plain data-kind cell.
 */
const row = (...cells: string[]): Cell[] =>
  cells.map((cell) => {
    // "num|84" gives kind "num" and text "84". A second bar in the text would cut off what follows
    // it.
    const [kind, text] = cell.split('|')
    return { kind: kind as CellKind, text: text ?? '' }
  })

/**
 * The total sits at row index 5, column index 3, which the mock shows as D6.
 */
export const ROWS: Cell[][] = [
  row('header|Rep', 'header|Region', 'header|Orders', 'header|Sales', 'header|Change', 'header|Updated'),
  row('label|Priya Nair', 'region-west|West', 'num|118', 'num|$14,250', 'pos|+6%', 'muted|Sep 30'),
  row('label|Tomás Vega', 'region-east|East', 'num|84', 'num|$9,870', 'pos|+2%', 'muted|Sep 30'),
  row('label|Ada Lindqvist', 'region-west|West', 'num|102', 'num|$12,640', 'pos|+11%', 'muted|Oct 1'),
  row('label|Sam Okafor', 'region-east|East', 'num|97', 'num|$12,160', 'pos|+4%', 'muted|Oct 1'),
  row('label|Total sales', 'plain|', 'num|401', 'target|', 'plain|', 'plain|'),
  ...Array.from({ length: 8 }, () => row('plain|', 'plain|', 'plain|', 'plain|', 'plain|', 'plain|')),
]
