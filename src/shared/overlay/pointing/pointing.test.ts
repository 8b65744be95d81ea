/*
 * Runs synthetic pointer paths through classification and checks the kind, the reason and the box
 * of what is found, then draws one stroke into a tiny image and reads pixels back. Paths are built
 * from circles and straight lines without times; the classify helper adds the times just before
 * the call, so a rest has to be spelled as repeated points.
 */
import { expect, it } from 'vitest'
import type { Point } from '../../desktop/frame.ts'
import { classifyStroke } from './classify.ts'
import { drawStroke } from './draw-stroke.ts'
import { circle, line } from './strokes.testing.ts'

/**
 * Samples are 16 ms apart, so the number of points alone decides how long a movement or a rest
 * lasts.
 */
const classify = (points: Point[]) => classifyStroke(points.map((point, at) => ({ ...point, t: at * 16 })))
/**
 * The 25 repeats last 400 ms, which exceeds the 300 ms of pauseMs, so the next movement starts a
 * new segment.
 */
const thenRest = (points: Point[]): Point[] => [...points, ...Array(25).fill(points.at(-1))]
/**
 * There and back over 120 points with a total drop of 4. Both passes span the full width, well
 * above the half that counts as a return.
 */
const underline = (x: number, y: number) => line([x, y], [x + 120, y + 2], [x, y + 4])
const CENTRE = { x: 300, y: 300 }
/**
 * Scales a unit circle to radii of 200 and 20, which gives a box 400 wide and 40 high. With 1.1
 * turns the path overlaps its own start.
 */
const flatCircle = (turns: number) =>
  circle({ x: 0, y: 0 }, 1, turns).map(({ x, y }) => ({ x: 300 + 200 * x, y: 300 + 20 * y }))
const AROUND_CENTRE = { x: 260, y: 260, width: 80, height: 80 }

// Each path breaks one rule. The jitter travels about 500 points, but its box is only 16 wide,
// below the 20 of stationaryDip. The short way back covers 100 of 300, less than the required
// half, so only one pass counts.
it.each<[string, Point[], string]>([
  ['three samples', circle(CENTRE, 200).slice(0, 3), 'too-few-points'],
  ['a long jitter in one place', circle(CENTRE, 8, 10), 'stationary'],
  ['one straight pass', line([0, 0], [300, 2]), 'no-deliberate-stroke'],
  ['a short way back', line([0, 0], [300, 2], [200, 4]), 'no-deliberate-stroke'],
  ['a diagonal there and back', line([0, 0], [200, 200], [0, 10]), 'no-deliberate-stroke'],
  ['two thirds of a circle', circle(CENTRE, 60, 0.66), 'no-deliberate-stroke'],
  ['a move up and back down beside it', line([300, 600], [300, 20], [322, 200]), 'no-deliberate-stroke'],
])('finds no gesture in %s', (_name, points, reason) => {
  expect(classify(points)).toEqual({ kind: 'none', reason })
})

// Extra movement must not widen the box. On the long way to the circle, the sample at x = 396 lies
// beyond the lead-in margin, which ends at 340 + 20 = 360, so everything up to it is cut.
it.each<[string, Point[], string, object]>([
  ['a circle', circle(CENTRE, 40), 'loop', AROUND_CENTRE],
  ['a circle drawn anticlockwise', circle(CENTRE, 40).toReversed(), 'loop', AROUND_CENTRE],
  ['a circle drawn ten times', circle(CENTRE, 40, 10), 'loop', AROUND_CENTRE],
  ['a circle that is not quite closed', circle(CENTRE, 40, 0.93), 'loop', { x: 260, y: 260, height: 80 }],
  [
    'a circle with a long way to it',
    [...line([900, 300], [340, 300]), ...circle(CENTRE, 40)],
    'loop',
    AROUND_CENTRE,
  ],
  [
    'the whole of a flat circle around a line of text',
    flatCircle(1.1),
    'loop',
    { x: 100, y: 280, width: 400, height: 40 },
  ],
  [
    'an underline between a move to it and a move away',
    [...line([20, 400], [100, 50]), ...underline(100, 50), ...line([100, 54], [300, 300])],
    'underline',
    { x: 100, y: 50, width: 120, height: 4 },
  ],
  ['an underline', underline(100, 50), 'underline', { x: 100, y: 50, width: 120, height: 4 }],
  [
    'the second of two underlines',
    [...thenRest(underline(100, 50)), ...thenRest(line([100, 54], [500, 400])), ...underline(500, 400)],
    'underline',
    { x: 500, y: 400, width: 120 },
  ],
  [
    'an underline after a circle',
    [...circle(CENTRE, 40), ...thenRest(line([340, 300], [500, 400])), ...underline(500, 400)],
    'underline',
    { x: 500, y: 400 },
  ],
  [
    'a circle after an underline',
    [...thenRest(underline(600, 50)), ...circle(CENTRE, 40)],
    'loop',
    AROUND_CENTRE,
  ],
])('finds %s', (_name, points, kind, rect) => {
  // Precision 0 accepts a difference below 0.5. Sides that a row leaves out of its rectangle are
  // not checked.
  const near = Object.entries(rect).map(([side, value]) => [side, expect.closeTo(value, 0)])
  expect(classify(points)).toMatchObject({ kind, rect: Object.fromEntries(near) })
})

it('draws a blue line with a white edge, and clips it at the edge of the image', () => {
  const image = { data: new Uint8Array(20 * 20 * 4), width: 20, height: 20 }
  const pixel = (x: number, y: number) => [...image.data.subarray((y * 20 + x) * 4, (y * 20 + x + 1) * 4)]
  drawStroke(
    image,
    [
      { x: 10, y: 18 },
      { x: 40, y: 18 },
    ],
    { halo: 3, radius: 1 },
  )
  // The line lies at y = 18, so the halo of 3 reaches y = 15 but not 14. The last pixel guards the
  // right edge: without the clip, x = 21 in row 18 would be written to the bytes of x = 1 in row
  // 19.
  expect([pixel(15, 18), pixel(15, 15), pixel(15, 14), pixel(1, 19)]).toEqual([
    [20, 110, 255, 255],
    [255, 255, 255, 255],
    [0, 0, 0, 0],
    [0, 0, 0, 0],
  ])
})
