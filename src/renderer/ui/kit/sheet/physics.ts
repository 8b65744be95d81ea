/** The constants of a sheet's motion. Lengths are in pixels, speeds in pixels per millisecond. */
export interface SheetPhysics {
  /** The time in seconds in which the spring would swing once without damping. */
  response: number
  dampingRatio: number
  /** The damping ratio after a fling. */
  momentumDampingRatio: number
  /** A release that is at least this fast is a fling. */
  minFlingVelocity: number
  /** The share of its speed that a flung sheet would keep in each millisecond. */
  projectionRate: number
  /** Lets a fling pass the next snap point. */
  skipSnapPoints: boolean
  /** How far a press moves before it is a gesture. */
  mouseSlop: number
  touchSlop: number
  /** The resistance beyond the end snap points. */
  rubberBand?: number
  /** The limit of a pull beyond them. It is the length of the container by default. */
  rubberBandDimension?: number
  /** How much of the theme colour's light is taken at a full dim, from 0 to 1. */
  dim: number
}

export const sheetPhysics: Record<'ios', SheetPhysics> = {
  ios: {
    response: 0.4,
    dampingRatio: 1,
    momentumDampingRatio: 0.85,
    minFlingVelocity: 0.3,
    projectionRate: 0.998,
    skipSnapPoints: false,
    mouseSlop: 4,
    touchSlop: 8,
    dim: 0.25,
  },
}
