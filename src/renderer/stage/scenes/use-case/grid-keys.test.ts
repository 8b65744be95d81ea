/*
 * Checks moves in a grid of four: ArrowUp from 0 gives (0 - 2 + 4) % 4 = 2.
 */
import { expect, it } from 'vitest'
import { nextUseCaseGridIndex } from './grid-keys.ts'

it.each([
  [0, 'ArrowUp', 2],
  [3, 'ArrowDown', 1],
  [0, 'ArrowLeft', 3],
  [7, 'ArrowRight', 1],
  [2, 'Home', 0],
  [1, 'End', 3],
  [2, 'a', 2],
])('moves from cell %i with %s to %i', (current, key, next) => {
  expect(nextUseCaseGridIndex(current, key)).toBe(next)
})
