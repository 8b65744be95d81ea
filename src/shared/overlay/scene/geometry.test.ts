/*
 * Checks the geometry against small shapes whose results can be worked out by hand.
 */
import { expect, it } from 'vitest'
import { arrowHead, pointAtProgress, polylinePath, sampleMark } from './geometry.ts'

const [A, B, C] = [
  { x: 0, y: 0 },
  { x: 10, y: 0 },
  { x: 10, y: 10 },
]

it('samples an ellipse clockwise from its top, and a curve through all of its points', () => {
  const ellipse = sampleMark('circle', [{ x: 100, y: 50 }, A])
  // The corners come in reverse order, yet a quarter turn, 12 of 48 steps, still reaches the
  // rightmost point.
  expect(polylinePath([0, 12, 48].map((i) => ellipse[i]!))).toBe('M 50 0 L 100 25 L 50 0')
  expect(sampleMark('curve', [A, B, C]).filter((_, i) => i % 12 === 0)).toEqual([A, B, C])
})

// Progress 0.75 of length 20 is 15, halfway down the second segment.
it.each([
  [0.75, { x: 10, y: 5 }],
  [2, C],
  [Number.NaN, A],
])('finds the point at progress %d', (progress, point) => {
  expect(pointAtProgress([A, B, C], progress)).toEqual(point)
})

it('points an arrow head along the last segment', () => {
  expect(polylinePath(arrowHead([C, A, B])!)).toBe('M -2.6 6.1 L 10 0 L -2.6 -6.1')
})
