import type { Display, Rectangle, Screen } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { centerOf } from '../rectangles.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'

export const CONNECTIONS_WINDOW_W = 760
export const CONNECTIONS_WINDOW_H = 520
export const CONNECTIONS_WINDOW_GAP = 12
export const CONNECTIONS_WINDOW_MIN_H = 360
/** The island grows by 44 pixels for a notice of two lines, which must not cover the window. */
const GAP_BELOW_ISLAND = 48
const LEAST_WIDTH = 320
const SIDE_MARGINS = 32

export interface Notch {
  getIslandWindow(): AppWindow | null
  getIslandVisibleBounds(): Rectangle | null
}

/** The display that the island is on, and the island's rectangle while it is visible. */
export function notchPlacement(
  screen: Pick<Screen, 'displayNearest' | 'primaryDisplay'>,
  { getIslandWindow, getIslandVisibleBounds }: Notch,
): { display: Display; notch: Rectangle | null } {
  const notch = getIslandVisibleBounds()
  const island = notch ?? unlessDestroyed(getIslandWindow())?.bounds()
  return { display: island ? screen.displayNearest(centerOf(island)) : screen.primaryDisplay(), notch }
}

/** Places the window below the island, inside the work area. */
export function connectionsWindowBounds(
  { bounds, workArea }: Pick<Display, 'bounds' | 'workArea'>,
  notch: Rectangle | null,
): Rectangle {
  const gap = CONNECTIONS_WINDOW_GAP
  const width = Math.min(CONNECTIONS_WINDOW_W, Math.max(LEAST_WIDTH, workArea.width - SIDE_MARGINS))
  const center = centerOf(notch ?? bounds).x
  const rightmost = Math.max(workArea.x, workArea.x + workArea.width - width)
  const floor = workArea.y + workArea.height - gap
  const belowIsland = notch ? notch.y + notch.height + GAP_BELOW_ISLAND : Number.NEGATIVE_INFINITY
  const top = Math.max(workArea.y + gap, belowIsland)
  const tallest = Math.max(1, Math.min(CONNECTIONS_WINDOW_H, workArea.height - 2 * gap))
  const height = Math.round(Math.min(tallest, Math.max(CONNECTIONS_WINDOW_MIN_H, floor - top)))
  return {
    x: Math.round(clamp(center - width / 2, workArea.x, rightmost)),
    y: Math.round(Math.max(workArea.y, Math.min(top, floor - height))),
    width,
    height,
  }
}
