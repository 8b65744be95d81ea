import type { Point } from '../../desktop/frame.ts'
import { POINTING } from './thresholds.ts'

/** A pointer sample in screen points. `t` is in milliseconds. */
export interface StrokePoint extends Point {
  t: number
}

export interface StrokeBox extends Point {
  width: number
  height: number
}

export const dist = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y)

export const pathLength = (points: readonly Point[]): number =>
  points.reduce((sum, point, at) => sum + dist(points[at - 1] ?? point, point), 0)

/** Twice the signed area of the triangle. */
export const turn = (a: Point, b: Point, c: Point): number =>
  (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)

/** Segments that only touch do not cross. */
export const segmentsCross = (a: Point, b: Point, c: Point, d: Point): boolean =>
  turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0

export function boundsOf(points: readonly Point[]): StrokeBox {
  if (points.length === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

/** Thins the path to points at least `step` apart. It still ends where the stroke ended. */
export function decimate<P extends Point>(points: readonly P[], step = POINTING.decimateDip): P[] {
  const kept: P[] = []
  for (const [at, point] of points.entries()) {
    const gap = kept.length > 0 ? dist(kept.at(-1)!, point) : step
    if (gap >= step || (gap > 0 && at === points.length - 1)) kept.push(point)
  }
  return kept
}

/** Keeps both ends and evenly spaced points between them. */
export function capPoints<P>(points: readonly P[], max: number): P[] {
  if (points.length <= max) return [...points]
  return Array.from({ length: max }, (_, at) => points[Math.round((at * (points.length - 1)) / (max - 1))]!)
}

export function segmentAtPauses(points: readonly StrokePoint[]): StrokePoint[][] {
  const segments: StrokePoint[][] = [[]]
  for (const point of points) {
    const segment = segments.at(-1)!
    const last = segment.at(-1)
    if (!last || dist(last, point) >= POINTING.pauseDip) segment.push(point)
    else if (point.t - last.t >= POINTING.pauseMs && segment.length > 1) segments.push([point])
  }
  return segments.filter((segment) => segment.length > 1)
}
