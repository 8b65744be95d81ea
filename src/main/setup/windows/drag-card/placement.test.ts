/*
 * Checks each place the card can take, with a card of 300 by 120.
 */
import { expect, test } from 'vitest'
import { placeBesideSettings } from './placement.ts'

const area = { x: 0, y: 0, width: 1440, height: 900 }

test.each([
  [
    { x: 100, y: 100, w: 800, h: 600 },
    { x: 600, y: 712 },
  ],
  [
    { x: 100, y: 250, w: 800, h: 600 },
    { x: 912, y: 730 },
  ],
  [
    { x: 500, y: 250, w: 800, h: 600 },
    { x: 188, y: 730 },
  ],
  [
    { x: 0, y: 0, w: 1440, h: 900 },
    { x: 0, y: 780 },
  ],
])('the card beside System Settings at %j', (settings, at) => {
  // First row: the bottom edge is 700, and 700 + 12 + 120 fits in 900, so y is 712.
  expect(placeBesideSettings(settings, area, { width: 300, height: 120 }, 12)).toEqual(at)
})
