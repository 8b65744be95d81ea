/*
 * Checks how a drag's points are rerouted when its straight line would leave every display. The
 * four rectangles give one pair sharing part of a vertical edge, one sharing part of a horizontal
 * edge, and one display that touches nothing. Each case lists only the points expected between
 * start and end, and null stands for a refused drag.
 */
import { expect, test } from 'vitest'
import type { Point } from '../../../platform/screen.ts'
import { routeDragAcrossDisplays } from './drag-path.ts'

const laptop = { x: 0, y: 0, width: 1000, height: 800 }
/** Its upper part stands beside the laptop's lower one. */
const monitor = { x: 1000, y: 400, width: 2000, height: 1000 }
const above = { x: 200, y: -600, width: 800, height: 600 }
/**
 * Touches no other display, so a drag to it gets no bridge points and keeps its straight line.
 */
const apart = { x: 5000, y: 0, width: 100, height: 100 }
const displays = [laptop, monitor, above, apart]

const at = (x: number, y: number): Point => ({ x, y })

test.each<[string, from: Point, to: Point, crossing: Point[] | null]>([
  ['within one display', at(1, 1), at(999, 799), []],
  ['straight over the edge', at(900, 500), at(1100, 500), []],
  ['to the right', at(900, 100), at(1500, 1300), [at(998, 799), at(1001, 799)]],
  ['to the left', at(1100, 1300), at(500, 20), [at(1001, 400), at(998, 400)]],
  ['up', at(50, 300), at(300, -500), [at(300, 1), at(300, -2)]],
  ['down', at(900, -500), at(20, 40), [at(200, -2), at(200, 1)]],
  ['to where no edge leads', at(10, 10), at(5050, 50), []],
  ['off every display', at(10, 10), at(1500, 100), null],
])('routes a drag %s', (_, from, to, crossing) => {
  expect(routeDragAcrossDisplays([from, to], displays)).toEqual(crossing && [from, ...crossing, to])
})

test('refuses a drag with too many points', () => {
  // All points lie on the laptop, so no crossing adds to the count.
  const path = Array.from({ length: 513 }, (_, x) => ({ x, y: 5 }))
  expect(routeDragAcrossDisplays(path.slice(1), displays)).toHaveLength(512)
  expect(routeDragAcrossDisplays(path, displays)).toBeNull()
})
