/*
 * Feeds `pageText` with pieces placed by hand and compares the whole text, where " | " parts the
 * cells. The order of the pieces matters as well as their position, since it counts as their order
 * in the file. Each character is 5 wide and each piece 10 high, so gaps can be worked out from the
 * text.
 */
import { expect, it } from 'vitest'
import { type Piece, pageText } from './layout.ts'

const SIZE = 10
const piece = (text: string, x: number, y: number): Piece => ({
  text,
  x,
  y,
  width: text.length * 5,
  height: SIZE,
})
/**
 * Both columns have three lines of 25 to 27 characters, enough to count as prose, which takes
 * three lines and a median of 20.
 */
const LEFT = ['The harbour council met on', 'Monday to speak about the', 'new pier and its railings.']
const RIGHT = ['Everyone agreed that wood', 'would last for thirty years', 'and then have to be redone.']
/**
 * Three lines span 24, so the second column begins more than two heights (20) above the end of the
 * first, which marks it as a new column.
 */
const columnAt = (x: number, y: number, lines: readonly string[]) =>
  lines.map((line, at) => piece(line, x, y + at * 12))
/**
 * The amounts lie right of 300, where the second column of prose begins, so a split there over the
 * whole page would tear these rows apart.
 */
const tableAt = (y: number) => [
  ...[piece('Oak planks', 50, y), piece('1,200.00', 420, y)],
  ...[piece('Steel bolts', 50, y + 14), piece('80.00', 420, y + 14)],
]
const TABLE = 'Oak planks | 1,200.00\nSteel bolts | 80.00'
const COLUMNS = [...LEFT, ...RIGHT].join('\n')

it.each([
  [
    'above',
    [...tableAt(50), ...columnAt(50, 100, LEFT), ...columnAt(300, 100, RIGHT)],
    `${TABLE}\n${COLUMNS}`,
  ],
  [
    'below',
    [...columnAt(50, 50, LEFT), ...columnAt(300, 50, RIGHT), ...tableAt(120)],
    `${COLUMNS}\n${TABLE}`,
  ],
  [
    'above and below',
    [...tableAt(50), ...columnAt(50, 100, LEFT), ...columnAt(300, 100, RIGHT), ...tableAt(170)],
    `${TABLE}\n${COLUMNS}\n${TABLE}`,
  ],
])('keeps the rows of a table %s two columns of text', (_place, pieces, text) => {
  expect(pageText(pieces)).toBe(text)
})

it('tells narrow columns by the cells above and below, and splits no justified line', () => {
  const bill = [
    ...[piece('Standing power', 50, 50), piece('4.6 kW', 129, 50), piece('12.10 €', 173, 50)],
    ...[piece('Energy', 50, 64), piece('312 kWh', 129, 64), piece('60.09 €', 173, 64)],
  ]
  // "Standing power" ends at 120, only 9 before "4.6 kW", too little for a cell by itself. "312
  // kWh" in the other row also begins at 129, which settles it.
  expect(pageText(bill)).toBe('Standing power | 4.6 kW | 12.10 €\nEnergy | 312 kWh | 60.09 €')

  // The gap from 390 to 400 is as wide, but the lines below begin at 300, before it, so they don't
  // make it a column.
  const justified = [piece('Everyone agreed on', 300, 50), piece('planks.', 400, 50)]
  const below = columnAt(300, 62, RIGHT.slice(1))
  expect(pageText([...columnAt(50, 50, LEFT), ...justified, ...below])).toBe(
    [...LEFT, 'Everyone agreed on planks.', ...RIGHT.slice(1)].join('\n'),
  )
})

const rightPiece = (text: string, end: number, y: number) => piece(text, end - text.length * 5, y)

it.each([
  [
    'left, above amounts on the right',
    [piece('Soll', 200, 50), piece('Haben', 300, 50)],
    [rightPiece('650,00', 290, 64), rightPiece('85,50', 290, 78), rightPiece('2.450,00', 390, 92)],
    'Tag | Soll | Haben\n1.12. | 650,00\n2.12. | 85,50\n3.12. |  | 2.450,00',
  ],
  [
    'middle, above amounts on the left',
    [piece('Soll', 240, 50), piece('Haben', 340, 50)],
    [piece('50,00', 200, 64), piece('85,50', 200, 78), piece('2.450,00', 300, 92)],
    'Tag |  | Soll |  | Haben\n1.12. | 50,00\n2.12. | 85,50\n3.12. |  |  | 2.450,00',
  ],
])('reads headings on the %s', (_place, headings, amounts, text) => {
  // In the second case the amounts share one width and no heading stands above the first of them,
  // so "Soll" and "Haben" keep columns of their own.
  const days = ['Tag', '1.12.', '2.12.', '3.12.'].map((day, at) => piece(day, 50, 50 + at * 14))
  expect(pageText([...days, ...headings, ...amounts])).toBe(text)
})

it('keeps a single debit apart from the credits below it when the table has no headings', () => {
  const days = ['1.12.', '2.12.', '3.12.'].map((day, at) => piece(day, 50, 50 + at * 14))
  const amounts = [
    rightPiece('650,00', 290, 50),
    rightPiece('2.450,00', 390, 64),
    rightPiece('85,50', 390, 78),
  ]
  // The debit stands alone to the left of the credits, as a heading would, but its digits keep the
  // two columns from being merged.
  expect(pageText([...days, ...amounts])).toBe('1.12. | 650,00\n2.12. |  | 2.450,00\n3.12. |  | 85,50')
})
