import type { Point } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'

const MS_PER_UNIT = 1.1
const MIN_MS = 350
const MAX_MS = 900

const easeInOut = (k: number) => (k < 0.5 ? 4 * k ** 3 : 1 - (-2 * k + 2) ** 3 / 2)

/** A pointer's way between two points: how long it takes, and where the pointer is after a time. */
export function glidePath(from: Point, to: Point) {
  const ms = clamp(Math.hypot(to.x - from.x, to.y - from.y) * MS_PER_UNIT, MIN_MS, MAX_MS)
  return {
    ms,
    at(elapsed: number): Point {
      const part = easeInOut(Math.min(1, elapsed / ms))
      return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }
    },
  }
}
