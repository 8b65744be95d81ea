/** Snap points closer than this are where the sheet already stands. */
export const SAME_EXTENT = 0.5

/** How far a motion still goes that keeps the share `rate` of its velocity in each millisecond. */
const projectDistance = (velocity: number, rate: number) => (velocity * rate) / (1 - rate)

/** The candidate nearest to an extent. Of two equally near ones it is the larger. */
export function nearestIndex(candidates: readonly number[], extent: number): number {
  const distances = candidates.map((candidate) => Math.abs(candidate - extent))
  return distances.lastIndexOf(Math.min(...distances))
}

interface Release {
  /** The smallest comes first. */
  candidates: readonly number[]
  extent: number
  velocity: number
  rate: number
  minFlingVelocity: number
  skipSnapPoints: boolean
}

/** The candidate that a released sheet goes to. A fling reaches at least the next one in its direction. */
export function chooseSnapTarget(release: Release): number {
  const { candidates, extent, velocity } = release
  if (Math.abs(velocity) < release.minFlingVelocity) return nearestIndex(candidates, extent)

  const opens = velocity > 0
  const projected = nearestIndex(candidates, extent + projectDistance(velocity, release.rate))
  const next = opens
    ? candidates.findIndex((candidate) => candidate > extent + SAME_EXTENT)
    : candidates.findLastIndex((candidate) => candidate < extent - SAME_EXTENT)
  if (next < 0) return projected
  const isAhead = opens ? projected >= next : projected <= next
  return isAhead && release.skipSnapPoints ? projected : next
}
