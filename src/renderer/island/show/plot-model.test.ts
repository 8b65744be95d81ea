/*
 * Checks that plotModel breaks a path where a formula has no drawable value, and returns null when
 * nothing can be drawn.
 */
import { expect, it } from 'vitest'
import { plotModel } from './plot-model.ts'

const plot = (expr: string, from: number, to: number, log = false) =>
  plotModel({ series: [{ label: '', expr }], from, to, log })

it.each([
  ['a pole', plot('1 / n', -1, 1), 2],
  ['a zero on a log scale', plot('n', 0, 10, true), 1],
  ['values only at whole numbers', plot('fact(n)', 1, 10), 1],
  ['a variable that the program does not name', plot('x^2', -5, 5), 1],
  ['a constant and a reversed range', plot('0', 5, 1), 1],
])('draws a curve with %s in finite pieces', (_, model, pieces) => {
  const { path } = model!.curves[0]!
  // The pattern rejects NaN and Infinity. Each M starts a piece: 1 / n has a sample at exactly 0,
  // which splits it in two.
  expect(path).toMatch(/^[ML\d.,]+$/)
  expect(path.match(/M/g)).toHaveLength(pieces)
})

it('draws nothing for an empty range or a formula without values', () => {
  expect([plot('n', 3, 3), plot('x +', 0, 1)]).toEqual([null, null])
})
