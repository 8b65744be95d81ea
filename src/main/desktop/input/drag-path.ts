import type { Point, Rectangle } from '../../../platform/screen.ts'
import { clamp } from '../../../shared/util/clamp.ts'

/** The maximum number of points in a drag routed across displays. */
const ROUTED_POINTS_MAX = 512

export function validDragPath(path: readonly Point[]): boolean {
  return path.length >= 2 && path.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))
}

function displayAt<Display extends Rectangle>(
  { x, y }: Point,
  displays: readonly Display[],
): Display | undefined {
  return displays.find(
    (area) => x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height,
  )
}

function segmentLeavesDisplays(a: Point, b: Point, displays: readonly Rectangle[]): boolean {
  const [dx, dy] = [b.x - a.x, b.y - a.y]
  const steps = clamp(Math.ceil(Math.hypot(dx, dy) / 2), 32, 4000)
  for (let step = 1; step < steps; step++) {
    const at = { x: a.x + (dx * step) / steps, y: a.y + (dy * step) / steps }
    if (!displayAt(at, displays)) return true
  }
  return false
}

/** Clamps the value to the overlap of two spans. Returns undefined when they don't overlap. */
function within(value: number, start1: number, length1: number, start2: number, length2: number) {
  const first = Math.max(start1, start2)
  const last = Math.min(start1 + length1, start2 + length2) - 1
  return first <= last ? clamp(value, first, last) : undefined
}

/** Returns a point on each side of two displays' shared edge, as close to a given point as possible. */
function bridge(from: Rectangle, to: Rectangle, near: Point): [Point, Point] | undefined {
  const y = within(near.y, from.y, from.height, to.y, to.height)
  if (y !== undefined && from.x + from.width === to.x)
    return [
      { x: to.x - 2, y },
      { x: to.x + 1, y },
    ]
  if (y !== undefined && to.x + to.width === from.x)
    return [
      { x: from.x + 1, y },
      { x: from.x - 2, y },
    ]
  const x = within(near.x, from.x, from.width, to.x, to.width)
  if (x !== undefined && from.y + from.height === to.y)
    return [
      { x, y: to.y - 2 },
      { x, y: to.y + 1 },
    ]
  if (x !== undefined && to.y + to.height === from.y)
    return [
      { x, y: from.y + 1 },
      { x, y: from.y - 2 },
    ]
  return undefined
}

/** Routes a drag across the edges that displays share. Returns null when that is impossible. */
export function routeDragAcrossDisplays(
  points: readonly Point[],
  displays: readonly Rectangle[],
): readonly Point[] | null {
  if (displays.length === 0 || points.length < 2) return points
  const route: Point[] = []
  let before: { point: Point; display: Rectangle } | undefined
  for (const point of points) {
    const display = displayAt(point, displays)
    if (!display) return null
    if (before && before.display !== display && segmentLeavesDisplays(before.point, point, displays))
      route.push(...(bridge(before.display, display, point) ?? []))
    route.push(point)
    before = { point, display }
  }
  return route.length <= ROUTED_POINTS_MAX ? route : null
}
