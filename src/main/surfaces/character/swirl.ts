import type { Point } from '../../../platform/screen.ts'

const SWIRL_DEBOUNCE_MS = 2500
const SWIRL_WINDOW_MS = 1100
const SWIRL_MIN_POINTS = 12
const SWIRL_MIN_BBOX = 30
const SWIRL_MAX_BBOX = 240
/** Well over one turn, so that circling something on the screen once is not taken for a swirl. */
const SWIRL_MIN_ANGLE = 3.2 * Math.PI
const SWIRL_TRAIL_ANGLE = 1.5 * Math.PI

export type SwirlReading =
  | { kind: 'none' }
  | { kind: 'forming'; points: Point[] }
  | { kind: 'swirl'; turns: number; width: number; height: number; samples: number }

const extent = (values: number[]) => Math.max(...values) - Math.min(...values)
const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length

/** Returns the signed angle that the path covers around its centroid. */
function turning(points: Point[]): number {
  const centerX = mean(points.map(({ x }) => x))
  const centerY = mean(points.map(({ y }) => y))
  const angles = points.map(({ x, y }) => Math.atan2(y - centerY, x - centerX))
  return angles.slice(1).reduce((sum, angle, i) => {
    const step = angle - angles[i]!
    return sum + Math.atan2(Math.sin(step), Math.cos(step))
  }, 0)
}

/** Returns a function that takes each pointer sample and says whether the pointer is drawing circles. */
export function createSwirlDetector() {
  let samples: (Point & { t: number })[] = []
  let lastSwirlAt = Number.NEGATIVE_INFINITY

  return function detectSwirl(point: Point, now: number): SwirlReading {
    if (now - lastSwirlAt < SWIRL_DEBOUNCE_MS) return { kind: 'none' }
    samples = [...samples.filter(({ t }) => now - t <= SWIRL_WINDOW_MS), { ...point, t: now }]
    if (samples.length < SWIRL_MIN_POINTS) return { kind: 'none' }
    const width = extent(samples.map(({ x }) => x))
    const height = extent(samples.map(({ y }) => y))
    if (Math.max(width, height) > SWIRL_MAX_BBOX || Math.min(width, height) < SWIRL_MIN_BBOX) {
      return { kind: 'none' }
    }
    const angle = Math.abs(turning(samples))
    if (angle < SWIRL_TRAIL_ANGLE) return { kind: 'none' }
    if (angle < SWIRL_MIN_ANGLE) return { kind: 'forming', points: samples.map(({ x, y }) => ({ x, y })) }
    const reading = {
      kind: 'swirl',
      turns: angle / (2 * Math.PI),
      width,
      height,
      samples: samples.length,
    } as const
    lastSwirlAt = now
    samples = []
    return reading
  }
}
