import type { Point } from '../../desktop/frame.ts'

/** Clockwise from the rightmost point. */
export const circle = (centre: Point, radius: number, turns = 1): Point[] =>
  Array.from({ length: Math.round(32 * turns) + 1 }, (_, at) => ({
    x: centre.x + radius * Math.cos((at * Math.PI) / 16),
    y: centre.y + radius * Math.sin((at * Math.PI) / 16),
  }))

/** Straight lines through the corners, each given as x and y. */
export const line = (...corners: [number, number][]): Point[] =>
  corners.slice(1).flatMap(([x, y], at) => {
    const [fromX, fromY] = corners[at]!
    return Array.from({ length: 11 }, (_, step) => ({
      x: fromX + ((x - fromX) * step) / 10,
      y: fromY + ((y - fromY) * step) / 10,
    }))
  })
