/*
 * Checks the rubber band against fixed values, its inverse by a round trip, and its slope against
 * a small finite difference.
 */
import { expect, it } from 'vitest'
import { rubberBand, rubberBandInverse, rubberBandSlope } from './rubber-band.ts'

it('keeps a pull below its limit, and its direction', () => {
  expect(rubberBand(0, 20)).toBe(0)
  expect(rubberBand(1e6, 20)).toBeLessThan(20)
  expect(rubberBand(-10, 20)).toBe(-rubberBand(10, 20))
  // A pull as long as the limit shows 20 * 0.55 / 1.55, about 7.1 pixels.
  expect(rubberBand(20, 20)).toBeCloseTo(20 * (1 - 1 / 1.55), 9)
})

it.each([-30, 0, 0.1, 400])('finds the pull of %d pixels from what it shows', (pull) => {
  expect(rubberBandInverse(rubberBand(pull, 400), 400)).toBeCloseTo(pull, 6)
  const growth = rubberBand(pull + 1e-4, 400) - rubberBand(pull, 400)
  expect(rubberBandSlope(pull, 400)).toBeCloseTo(growth / 1e-4, 4)
})

it('finds a finite pull for more than the limit', () => {
  // 500 / 400 is cut to 0.999999, so the divisor `1 - share` stays above zero.
  expect(rubberBandInverse(500, 400)).toBeLessThan(Number.POSITIVE_INFINITY)
})
