/*
 * Checks the pure helpers behind the visuals with tables of input and expected output: the figure
 * beside a bar, the columns of a secure table, the layout of a hub and the wording of ages and
 * dates. Nothing is rendered, and the current time is always passed in, so the results do not
 * depend on the clock.
 */
import { expect, it } from 'vitest'
import { hubLayout } from './graphs/hub-layout.ts'
import { barFigure } from './labels.ts'
import { shortAgo } from './lists/short-ago.ts'
import { secureColumns } from './tables/secure-table.tsx'

// An amount at the start of `sub` wins over `value`, with its unit or range where that is
// recognised. Without one the value itself is formatted: 2.71649 becomes 2.72. A date must not be
// read as an amount with a unit, so "3 May 2026" gives just 3.
it.each([
  [{ value: 1, sub: '12%' }, '12%'],
  [{ value: 1, sub: '$95 a month, in fees' }, '$95'],
  [{ value: 1, sub: '1,200k visitors a day' }, '1,200k'],
  [{ value: 2.71649, sub: 'about three of them' }, '2.72'],
  [{ value: 3e8, sub: '345.4 million people' }, '345.4 million'],
  [{ value: 150, sub: '2 h 30 min by train' }, '2 h 30 min'],
  [{ value: 1, sub: '$1,200–$1,500 a month' }, '$1,200–$1,500'],
  [{ value: 1, sub: '1.234.567 Euro' }, '1.234.567'],
  [{ value: 1, sub: '1,234 of 5,678 people' }, '1,234 of 5,678'],
  [{ value: 1, sub: '3 to 5 million people' }, '3 to 5 million'],
  [{ value: 1, sub: '30% to 40% of all people' }, '30% to 40%'],
  [{ value: 7e9, sub: '7 bn people in total' }, '7 bn'],
  [{ value: 150, sub: '2 h 30 en train' }, '2 h 30'],
  [{ value: 1, sub: '3 May 2026 is the date' }, '3'],
  [{ value: 3.4e9, sub: '£3.4bn in 2024' }, '£3.4bn'],
  [{ value: 20_000, sub: '20 000 € par an' }, '20 000'],
  [{ value: 7500, sub: '$5k–$10k per year' }, '$5k–$10k'],
  [{ value: 1, sub: '1/3 of all the people' }, '1/3'],
  [{ value: 1450935791 }, '1,450,935,791'],
  [{ value: 1234.56 }, '1234.56'],
])('prints %j beside a bar as %j', (bar, figure) => {
  expect(barFigure(bar)).toBe(figure)
})

// The last row fails although its sum is a figure: 13 characters against 4 make that column the
// widest, and the widest column is never a numeric tail.
it.each([
  [['a long item name', '$420.00'], true],
  [['a long item name', 'n/a'], false],
  [['lamp', '$1,420,000.00'], false],
])('decides whether the row %j ends in a column of figures', (cells, numericTail) => {
  expect(secureColumns({ columns: ['item', 'sum'], rows: [{ cells, mine: true }] }).numericTail).toBe(
    numericTail,
  )
})

it('draws a spoke from just outside the hub to just before the satellite', () => {
  expect(hubLayout(3, false).satellites[0]!.spoke).toMatchObject({ from: { y: -58 }, to: { y: -82 } })
})

it.each([1, 2, 3, 4, 5])('leaves room for the spokes of %i satellites in a compact hub', (count) => {
  // A satellite may come without a spoke, so counting those that have one shows whether every
  // spoke fitted.
  expect(hubLayout(count, true).satellites.filter(({ spoke }) => spoke)).toHaveLength(count)
})

// The cases sit at the edges of rounding. A time in the future counts as now, 59.6 seconds round
// up to a minute, and 3570 seconds are 59.5 minutes, which become an hour and not "60m". 59 days
// are 8.4 weeks.
it.each([
  [-5, 'now'],
  [59.6, '1m'],
  [90, '2m'],
  [3570, '1h'],
  [13 * 86_400, '13d'],
  [59 * 86_400, '8w'],
])('writes an age of %d seconds as %s', (seconds, age) => {
  expect(shortAgo(1e12 - seconds * 1000, 1e12)).toBe(age)
})

it('writes the year of a date in another year', () => {
  // Months count from 0, so this is 1 June 2025. All dates are built in local time, which keeps
  // their year the same in every time zone.
  const now = new Date(2025, 5, 1).getTime()
  expect(shortAgo(new Date(2025, 2, 5).getTime(), now)).not.toContain('2025')
  expect(shortAgo(new Date(2022, 2, 5).getTime(), now)).toContain('2022')
})
