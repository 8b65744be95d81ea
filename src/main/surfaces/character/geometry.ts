import type { Point, Rectangle, Screen } from '../../../platform/screen.ts'
import { CHARACTER_WINDOW_EDGE } from '../../../shared/character/sizes.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { centerOf } from '../rectangles.ts'

export type Size = Pick<Rectangle, 'width' | 'height'>

export const COLLAPSED: Size = { width: CHARACTER_WINDOW_EDGE, height: CHARACTER_WINDOW_EDGE }
export const EXPANDED: Size = { width: 380, height: 320 }
export const TEXT_INPUT: Size = { width: 360, height: 120 }

const CORNER_GAP = 24
/** The character trails this far to the right of the pointer and below it. */
const TRAIL_OFFSET = 0.3 * COLLAPSED.width

export const square = (edge: number): Size => ({ width: edge, height: edge })

/** Returns the nearest rectangle of this size that lies wholly on one display. */
export function clampToDisplay(screen: Pick<Screen, 'displayNearest'>, at: Point, size: Size): Rectangle {
  const { workArea } = screen.displayNearest(centerOf({ ...at, ...size }))
  return {
    x: Math.round(clamp(at.x, workArea.x, workArea.x + workArea.width - size.width)),
    y: Math.round(clamp(at.y, workArea.y, workArea.y + workArea.height - size.height)),
    width: size.width,
    height: size.height,
  }
}

export function defaultRestingPos(screen: Pick<Screen, 'primaryDisplay'>): Point {
  const { x, y, width, height } = screen.primaryDisplay().workArea
  return { x: x + width - COLLAPSED.width - CORNER_GAP, y: y + height - COLLAPSED.height - CORNER_GAP }
}

export const overlaps = (one: Rectangle, other: Rectangle): boolean =>
  one.x < other.x + other.width &&
  one.x + one.width > other.x &&
  one.y < other.y + other.height &&
  one.y + one.height > other.y

/** Returns the place at the same height beside the area: on the nearer side, if there is room. */
export function besideArea(
  screen: Pick<Screen, 'displayNearest'>,
  at: Point,
  size: Size,
  area: Rectangle,
): Point {
  const { workArea } = screen.displayNearest(centerOf(area))
  const left = area.x - size.width
  const right = area.x + area.width
  const hasLeft = left >= workArea.x
  const hasRight = right + size.width <= workArea.x + workArea.width
  const isNearerLeft = at.x - left < right - at.x
  return { x: hasLeft && (isNearerLeft || !hasRight) ? left : right, y: at.y }
}

export const topLeftAround = ({ x, y }: Point, { width, height }: Size): Point => ({
  x: x - width / 2,
  y: y - height / 2,
})

export const trailingTopLeft = ({ x, y }: Point): Point =>
  topLeftAround({ x: x + TRAIL_OFFSET, y: y + TRAIL_OFFSET }, COLLAPSED)

/** Returns the top-left at which a window of this size has the same bottom-right corner as `from`. */
export const sharingBottomRight = (from: Rectangle, size: Size): Point => ({
  x: from.x + from.width - size.width,
  y: from.y + from.height - size.height,
})
