/*
 * Checks the arithmetic that places the canvas in a window or display and times the drawn
 * pointer's glide.
 */
import { expect, it } from 'vitest'
import { CANVAS, CARD } from '../../../shared/setup/canvas.ts'
import { glidePath } from './glide-path.ts'
import { stageCanvasLayout, toGlobal } from './layout.ts'

const { width, height } = CANVAS
const none = { width: 0, height: 0 }

// The wider display has 100 spare pixels at scale 2, so the canvas is centred with 50 on its left.
// The windowed case scales to the card and shifts the card's corner to the origin.
it.each([
  { name: 'an unknown display', display: none, layout: { x: 0, y: 0, scale: 1 } },
  {
    name: 'a display twice as large and wider',
    display: { width: width * 2 + 100, height: height * 2 },
    layout: { x: 50, y: 0, scale: 2 },
  },
  {
    name: 'a window of half the card',
    display: { width, height },
    viewport: { width: CARD.width / 2, height: CARD.height / 2 },
    layout: { x: -CARD.left / 2, y: -CARD.top / 2, scale: 0.5 },
  },
])('fits the canvas into $name', ({ display, viewport, layout }) => {
  expect(stageCanvasLayout(display, viewport !== undefined, viewport ?? none)).toEqual(layout)
})

// x is 1000 + 50 + 10 × 2 = 1070, and y is 0 + 5 + 20 × 2 = 45.
it('finds a point of the canvas on the screen', () => {
  expect(toGlobal({ x: 10, y: 20 }, { x: 1000, y: 0 }, { x: 50, y: 5, scale: 2 })).toEqual({ x: 1070, y: 45 })
})

// 500 units × 1.1 give 550 ms; the other two distances hit the limits of 350 and 900.
it.each([
  { distance: 0, ms: 350 },
  { distance: 500, ms: 550 },
  { distance: 10_000, ms: 900 },
])('glides $distance units in $ms ms', ({ distance, ms }) => {
  const path = glidePath({ x: 0, y: 0 }, { x: distance, y: 0 })
  expect(path.ms).toBeCloseTo(ms)
  // Past its time, the path stays on the target.
  expect(path.at(ms + 50)).toEqual({ x: distance, y: 0 })
})
