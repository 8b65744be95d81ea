/*
 * Checks the places right of, left of and below the anchor.
 */
import { expect, test } from 'vitest'
import { placeFor } from './placement.ts'

const area = { x: 0, y: 0, width: 1440, height: 900 }

test.each([
  [
    { x: 200, y: 150, width: 400, height: 500 },
    { x: 592, y: 270 },
  ],
  [
    { x: 1100, y: 150, width: 400, height: 500 },
    { x: 788, y: 270 },
  ],
  [
    { x: 0, y: 150, width: 1440, height: 500 },
    { x: 560, y: 640 },
  ],
])('the rehearsal beside %j', (anchor, at) => {
  // In the last row y would be 650 + 16 - 24 = 642, which is clamped to 900 - 260 = 640.
  expect(placeFor(anchor, area, { width: 320, height: 260, pad: 24, gap: 16 })).toEqual(at)
})
