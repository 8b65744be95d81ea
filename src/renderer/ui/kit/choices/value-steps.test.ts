/*
 * Checks the arithmetic of value controls without a page: first which move a key means, then where
 * steps land on a grid, and last how neighbouring thumbs limit a move.
 */
import { expect, it } from 'vitest'
import { boundsBetween, keyTarget, stepFromKey, stepOnGrid, stepValue } from './value-steps.ts'

const press = (key: string, held = {}) => ({
  key,
  shiftKey: false,
  altKey: false,
  isComposing: false,
  ...held,
})

// Right-to-left reverses only the horizontal arrows of a horizontal control: ArrowLeft then goes
// up, but in a vertical one it still goes down.
it.each([
  {
    key: 'ArrowLeft',
    held: { shiftKey: true },
    rules: { dir: 'rtl' },
    move: { direction: 1, size: 'large' },
  },
  { key: 'ArrowLeft', rules: { dir: 'rtl', orientation: 'vertical' }, move: { direction: -1, size: 'step' } },
  { key: 'ArrowUp', held: { altKey: true }, rules: { dir: 'rtl' }, move: { direction: 1, size: 'small' } },
  { key: 'ArrowUp', rules: { arrows: 'horizontal' }, move: null },
  { key: 'PageDown', rules: {}, move: { direction: -1, size: 'large' } },
  { key: 'End', rules: {}, move: { bound: 'max' } },
  { key: 'End', held: { isComposing: true }, rules: {}, move: null },
] as const)('reads $key with $held under $rules as $move', ({ key, rules, move, ...rest }) => {
  expect(stepFromKey(press(key, 'held' in rest ? rest.held : {}), rules)).toEqual(move)
})

// `toBe` allows no rounding error. 0.3 / 0.1 gives slightly less than 3, which rounded down would
// lead back to 0.3 instead of 0.4. From 0.25, position 2.5, a step up starts at 2 and a step down
// at 3.
it.each([
  { from: 0.3, steps: 1, range: { min: 0, max: 1, step: 0.1 }, to: 0.4 },
  { from: 0.25, steps: 1, range: { min: 0, max: 1, step: 0.1 }, to: 0.3 },
  { from: 0.25, steps: -1, range: { min: 0, max: 1, step: 0.1 }, to: 0.2 },
  { from: 9, steps: 1, range: { min: 0, max: 10, step: 3 }, to: 9 },
  { from: 4.5, steps: 1, range: { min: 0, max: 5, step: 0 }, to: 5 },
  { from: 0, steps: 2, range: { min: 0, max: 1, step: 1e-7 }, to: 2e-7 },
])('steps $steps from $from in $range to $to', ({ from, steps, range, to }) => {
  expect(stepValue(from, steps, range)).toBe(to)
})

it('ends a large step at the highest value that steps lead to', () => {
  const range = { min: 0, max: 11, step: 3 }
  // A large step is 10 * 3, so 6 leads to 36, which is cut to 9, the last multiple of 3 below 11.
  expect(stepOnGrid(6, { direction: 1, size: 'large' }, range)).toBe(9)
})

it('leads End to the value before the next thumb, at its distance', () => {
  const range = { min: 0, max: 100, step: 5, minStepsBetweenThumbs: 2 }
  // Two steps of 5 keep the thumb 10 away from its neighbour at 60.
  expect(keyTarget('End', {}, 20, boundsBetween(undefined, 60, range), range)).toBe(50)
  expect(keyTarget('a', {}, 20, boundsBetween(undefined, 60, range), range)).toBeNull()
})
