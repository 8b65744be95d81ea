import { clamp } from '../../../shared/util/clamp.ts'

/** How far back from the newest sample the speed is measured. */
const HORIZON_MS = 100
/** A pointer without a sample for this long had stopped before it let go. */
const STALE_AFTER_MS = 40
/** In pixels per millisecond. */
const MAX_SPEED = 10
const CAPACITY = 32

interface VelocityTracker {
  add(time: number, position: number): void
  /** The speed at the newest sample in pixels per millisecond, or 0 when the pointer has rested since. */
  velocity(now: number): number
  reset(): void
}

/** The sums of t⁰ to t⁴ and of x·t⁰ to x·t² over some samples. */
type Sums = [s0: number, s1: number, s2: number, s3: number, s4: number, x0: number, x1: number, x2: number]

function linearSlope([s0, s1, s2, , , x0, x1]: Sums): number {
  const spread = s0 * s2 - s1 * s1
  return spread === 0 ? 0 : (s0 * x1 - s1 * x0) / spread
}

/** The slope at t = 0 of the parabola that fits the samples best, or of a line when they are few. */
function leastSquaresVelocity(sums: Sums): number {
  const [s0, s1, s2, s3, s4, x0, x1, x2] = sums
  const determinant = s0 * (s2 * s4 - s3 * s3) - s1 * (s1 * s4 - s2 * s3) + s2 * (s1 * s3 - s2 * s2)
  if (s0 < 4 || Math.abs(determinant) < 1e-9) return linearSlope(sums)
  return (s0 * (x1 * s4 - s3 * x2) - x0 * (s1 * s4 - s2 * s3) + s2 * (s1 * x2 - x1 * s2)) / determinant
}

/** Measures how fast a pointer moves along one axis. */
export function createVelocityTracker(): VelocityTracker {
  const times = new Float64Array(CAPACITY)
  const positions = new Float64Array(CAPACITY)
  let count = 0
  let newest = -1

  return {
    add(time, position) {
      // Browsers repeat time stamps, and deliver coalesced events out of order.
      if (count > 0 && time <= times[newest]!) return
      newest = (newest + 1) % CAPACITY
      times[newest] = time
      positions[newest] = position
      count = Math.min(count + 1, CAPACITY)
    },
    velocity(now) {
      if (count < 2 || now - times[newest]! > STALE_AFTER_MS) return 0
      const sums: Sums = [0, 0, 0, 0, 0, 0, 0, 0]
      for (let back = 0; back < count; back += 1) {
        const at = (newest - back + CAPACITY) % CAPACITY
        const t = times[at]! - times[newest]!
        if (t < -HORIZON_MS) break
        const x = positions[at]! - positions[newest]!
        for (let power = 0; power <= 4; power += 1) sums[power]! += t ** power
        for (let power = 0; power <= 2; power += 1) sums[5 + power]! += x * t ** power
      }
      return clamp(leastSquaresVelocity(sums), -MAX_SPEED, MAX_SPEED)
    },
    reset() {
      count = 0
    },
  }
}
