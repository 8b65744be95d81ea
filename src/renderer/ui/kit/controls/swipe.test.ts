/*
 * Checks how far or how fast a movement must go to count as a swipe, and which axis it takes, with
 * plain vectors in place of pointer events.
 */
import { expect, it } from 'vitest'
import { swipeAxis, swipeOutcome } from './swipe.ts'

it.each([
  { moved: { x: 41, y: 0 }, speed: 0, outcome: 'right' },
  { moved: { x: 20, y: 0 }, speed: 0.5, outcome: 'right' },
  { moved: { x: 20, y: 0 }, speed: 0.2, outcome: null },
  { moved: { x: 5, y: 0 }, speed: 2, outcome: null },
  { moved: { x: -90, y: 0 }, speed: -2, outcome: null },
])('takes $moved.x pixels at a speed of $speed as a swipe to: $outcome', ({ moved, speed, outcome }) => {
  expect(swipeOutcome(moved, { x: speed, y: 0 }, ['down', 'right'])).toBe(outcome)
})

it('fixes the axis of a swipe once it has moved far enough', () => {
  expect(swipeAxis({ x: 3, y: 3 }, ['right'])).toBeUndefined()
  // Only the axis has to be allowed, so a move to the left still takes x.
  expect(swipeAxis({ x: -9, y: 4 }, ['right'])).toBe('x')
  expect(swipeAxis({ x: 4, y: 9 }, ['left', 'right'])).toBeNull()
})
