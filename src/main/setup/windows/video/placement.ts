import type { Display, Point, Rectangle } from '../../../../platform/screen.ts'
import { clamp } from '../../../../shared/util/clamp.ts'

/** The transparent margin in which the card paints its shadow. */
export const PAD = 24
export const WIN_W = 400 + 2 * PAD
export const WIN_H = 267 + 2 * PAD
/** How far the parked card stands from the edges of the work area. */
const PARK_MARGIN = 32

/** In the middle of the display, with its top left corner always on it. */
export function placeOn({ workArea }: Pick<Display, 'workArea'>): Point {
  const { x, y, width, height } = workArea
  return {
    x: Math.round(clamp(x + (width - WIN_W) / 2, x, Math.max(x, x + width - WIN_W))),
    y: Math.round(clamp(y + (height - WIN_H) / 2, y, Math.max(y, y + height - WIN_H))),
  }
}

/** In the top right corner. */
export function parkingSpot({ x, y, width }: Rectangle): Point {
  const margin = PARK_MARGIN - PAD
  return { x: Math.round(Math.max(x, x + width - WIN_W - margin)), y: Math.round(Math.max(y, y + margin)) }
}
