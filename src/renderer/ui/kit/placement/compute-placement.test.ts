/*
 * Checks the placement geometry with plain numbers, without a page. The cases share one visible
 * area, popup size and set of options, and override only what they are about. Arrow and animation
 * origin are then computed from a popup that is already placed.
 */
import { expect, it } from 'vitest'
import {
  computeArrow,
  computePlacement,
  type PlacementOptions,
  transformOrigin,
} from './compute-placement.ts'

const visible = { x: 0, y: 0, width: 1000, height: 600 }
const size = { width: 200, height: 100 }
const OPTIONS: PlacementOptions = {
  side: 'bottom',
  align: 'center',
  sideOffset: 4,
  alignOffset: 0,
  collisionPadding: 8,
  arrowPadding: 10,
  rtl: false,
}
const at = (x: number, y: number, width = 100, height = 20) => ({ x, y, width, height })

// With the defaults, x is 400 + (100 - 200) / 2 = 350 and y is 100 + 20 + 4 = 124. At y 560 the
// popup would pass the padded bottom edge by 92, so it flips. In the area of height 100 both sides
// overflow by 72, and a tie keeps the preferred side.
it.each([
  { name: 'below its anchor', anchor: at(400, 100), placed: { x: 350, y: 124, side: 'bottom' } },
  { name: 'above at the bottom edge', anchor: at(400, 560), placed: { x: 350, y: 456, side: 'top' } },
  {
    name: 'below when it fits neither side',
    anchor: at(400, 40, 100, 20),
    visible: { ...visible, height: 100 },
    placed: { x: 350, y: 64, side: 'bottom' },
  },
  { name: 'inside the right edge', anchor: at(880, 100), placed: { x: 792, y: 124, side: 'bottom' } },
  {
    name: 'at an anchor that has left the page',
    anchor: at(-300, 100),
    placed: { x: -200, y: 124, side: 'bottom' },
  },
  {
    name: 'over an anchor that fills the page',
    anchor: at(0, 0, 1000, 600),
    placed: { x: 400, y: 492, side: 'bottom' },
  },
  {
    name: 'at the start edge in a right-to-left page',
    anchor: at(400, 100),
    options: { align: 'start', rtl: true },
    placed: { x: 300, y: 124, side: 'bottom' },
  },
  {
    name: 'over its anchor, with the edges in line',
    anchor: at(400, 300),
    options: { over: 'edge' },
    placed: { x: 350, y: 300, side: 'bottom', available: { height: 584 } },
  },
  {
    name: 'over its anchor and upwards at the bottom edge',
    anchor: at(400, 560),
    options: { over: 'edge' },
    placed: { x: 350, y: 480, side: 'top', available: { height: 584 } },
  },
  {
    name: 'over the middle of its anchor',
    anchor: at(400, 300),
    options: { over: 'center' },
    placed: { x: 350, y: 260 },
  },
  {
    name: 'inside the bottom edge over an anchor that stands there',
    anchor: at(400, 580),
    options: { over: 'center' },
    placed: { x: 350, y: 492, available: { height: 584 } },
  },
  {
    name: 'to the right, along the end',
    anchor: at(400, 200),
    options: { side: 'right', align: 'end', alignOffset: 5 },
    placed: { x: 504, y: 115, side: 'right' },
  },
] as const)('places a popup $name', ({ anchor, placed, ...other }) => {
  const area = ('visible' in other && other.visible) || visible
  const options = { ...OPTIONS, ...('options' in other ? other.options : {}) }
  // Only the listed fields are compared, so a case may leave out the side or the available room.
  expect(computePlacement(anchor, size, area, options)).toMatchObject(placed)
})

it('points the arrow and the animation at the anchor', () => {
  const popup = { x: 300, y: 124, ...size }
  const arrow = { width: 10, height: 10 }
  // The middle of the anchor is at 450, which gives 450 - 300 - 5 = 145.
  expect(computeArrow(at(400, 100), popup, arrow, 'bottom', 10)).toEqual({ offset: 145, clamped: false })
  // The ideal offset of 645 is cut to 200 - 10 - 10 = 180, so the arrow no longer reaches the
  // anchor's middle.
  expect(computeArrow(at(900, 100), popup, arrow, 'bottom', 10)).toEqual({ offset: 180, clamped: true })
  expect(transformOrigin(at(400, 100), popup, 'bottom', OPTIONS)).toEqual([150, 0])
})
