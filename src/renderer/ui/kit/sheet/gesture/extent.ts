import { rubberBand, rubberBandInverse, rubberBandSlope } from '../../../motion/rubber-band.ts'
import type { GestureConfig } from './gesture.ts'

export const largestExtent = ({ snapPoints }: GestureConfig) => snapPoints.at(-1)!.extent

/** How far an extent lies beyond the end snap points: above the largest, or, as a negative number, below the smallest. */
function overshoot(extent: number, config: GestureConfig): number {
  const above = extent - largestExtent(config)
  if (above > 0) return above
  return config.dismissible ? 0 : Math.min(0, extent - config.snapPoints[0]!.extent)
}

const bandOf = ({ physics, dimension }: GestureConfig) =>
  [physics.rubberBandDimension ?? dimension, physics.rubberBand] as const

/** The extent that is shown when the pointer asks for `fingerExtent`. */
export function constrainExtent(fingerExtent: number, config: GestureConfig): number {
  const beyond = overshoot(fingerExtent, config)
  return Math.max(0, fingerExtent - beyond + rubberBand(beyond, ...bandOf(config)))
}

/** The extent that the pointer asks for when `extent` is shown. */
export function unconstrainExtent(extent: number, config: GestureConfig): number {
  const beyond = overshoot(extent, config)
  return extent - beyond + rubberBandInverse(beyond, ...bandOf(config))
}

/** How many pixels the sheet moves for each pixel of the pointer. */
export function bandSlope(extent: number, config: GestureConfig): number {
  const beyond = overshoot(extent, config)
  if (beyond === 0) return 1
  const [limit, resistance] = bandOf(config)
  return rubberBandSlope(rubberBandInverse(beyond, limit, resistance), limit, resistance)
}
