import { expect, it } from 'vitest'
import { hubLayout } from './hub-layout.ts'
import { barFigure } from './labels.ts'
import { secureColumns } from './secure-table.tsx'

it.each([
  [{ value: 1, sub: '12%' }, '12%'],
  [{ value: 1, sub: '$95 a month, in fees' }, '$95'],
  [{ value: 1, sub: '1,200k visitors a day' }, '1,200k'],
  [{ value: 2.71649, sub: 'about three of them' }, '2.72'],
  [{ value: 12345 }, '12345'],
])('prints %j beside a bar as %j', (bar, figure) => {
  expect(barFigure(bar)).toBe(figure)
})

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
