import { clamp } from '../../../shared/util/clamp.ts'

interface TrackerOptions {
  /** How many milliseconds back from the newest sample the speed is measured. */
  horizon?: number
  /** A pointer without a sample for so many milliseconds has stopped. */
  staleAfter?: number
  /** In pixels per millisecond. */
  maxSpeed?: number
  /** How many samples are kept. */
  capacity?: number
}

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
export function createVelocityTracker({
  horizon = 100,
  staleAfter = 40,
  maxSpeed = 10,
  capacity = 32,
}: TrackerOptions = {}): VelocityTracker {
  const times = new Float64Array(capacity)
  const positions = new Float64Array(capacity)
  let count = 0
  let newest = -1

  return {
    add(time, position) {
      // Browsers repeat time stamps, and deliver coalesced events out of order.
      if (count > 0 && time <= times[newest]!) return
      newest = (newest + 1) % capacity
      times[newest] = time
      positions[newest] = position
      count = Math.min(count + 1, capacity)
    },
    velocity(now) {
      if (count < 2 || now - times[newest]! > staleAfter) return 0
      const sums: Sums = [0, 0, 0, 0, 0, 0, 0, 0]
      let following = 0
      for (let back = 0; back < count; back += 1) {
        const at = (newest - back + capacity) % capacity
        const t = times[at]! - times[newest]!
        // A parabola through a stop can point against the movement.
        if (t < -horizon || following - t > staleAfter) break
        following = t
        const x = positions[at]! - positions[newest]!
        for (let power = 0; power <= 4; power += 1) sums[power]! += t ** power
        for (let power = 0; power <= 2; power += 1) sums[5 + power]! += x * t ** power
      }
      return clamp(leastSquaresVelocity(sums), -maxSpeed, maxSpeed)
    },
    reset() {
      count = 0
    },
  }
}
