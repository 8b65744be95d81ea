/*
 * Checks the pure arithmetic of thumb values as tables of numbers, without a page: moving one
 * thumb, normalizing a whole list and choosing the thumb for a press.
 */
import { expect, it } from 'vitest'
import { moveThumb, normalizeValues, thumbForPress } from './slider-values.ts'

const range = (given = {}) => ({ min: 0, max: 100, step: 1, ...given })

// The grid counts from the minimum, so -5 with step 2 turns 3.4 into 3, and a maximum of 11 with
// step 3 ends at 9.
it.each([
  { values: [0.3], thumb: 0, to: 0.4, given: { max: 1, step: 0.1 }, moved: [0.4] },
  { values: [6], thumb: 0, to: 36, given: { max: 11, step: 3 }, moved: [9] },
  { values: [10, 20], thumb: 0, to: 50, given: {}, moved: [20, 20] },
  { values: [10, 20, 30], thumb: 1, to: 40, given: { minStepsBetweenThumbs: 2 }, moved: [10, 28, 30] },
  { values: [-5], thumb: 0, to: 3.4, given: { min: -5, step: 2 }, moved: [3] },
])('moves thumb $thumb of $values towards $to, to $moved', ({ values, thumb, to, given, moved }) => {
  expect(moveThumb(values, thumb, to, range(given))).toEqual(moved)
})

it('sets all thumbs by their new values, in order and at their distance', () => {
  expect(normalizeValues([60, 50], range())).toEqual([50, 60])
  // Each thumb leaves room for those after it: 100 - 10, then 100 - 5.
  expect(normalizeValues([100, 100, 100], range({ minStepsBetweenThumbs: 5 }))).toEqual([90, 95, 100])
  expect(normalizeValues([0, 0], range({ minStepsBetweenThumbs: 5 }))).toEqual([0, 5])
})

it.each([
  [[20, 60], 45, 1],
  [[50, 50], 70, 1],
  [[50, 50], 30, 0],
  [[50, 50], 50, undefined],
])('chooses of the thumbs %j for a press at %d number %s', (values, pressed, thumb) => {
  expect(thumbForPress(values, pressed)).toBe(thumb)
})
