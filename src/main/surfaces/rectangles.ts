import type { SystemName } from '../../platform/operating-system.ts'
import type { Point, Rectangle } from '../../platform/screen.ts'

export const isFinitePoint = (value: unknown): value is Point => {
  const { x, y } = (value ?? {}) as Partial<Point>
  return Number.isFinite(x) && Number.isFinite(y)
}

/** The left and top edges are inside, the right and bottom edges outside. */
export const contains = ({ x, y, width, height }: Rectangle, point: Point): boolean =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height

export const centerOf = ({ x, y, width, height }: Rectangle): Point => ({
  x: x + width / 2,
  y: y + height / 2,
})

export const sameRectangle = (a: Rectangle, b: Rectangle): boolean =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

export function union(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  }
}

/** The width or height is negative when the two don't overlap. */
export function intersection(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  return {
    x,
    y,
    width: Math.min(a.x + a.width, b.x + b.width) - x,
    height: Math.min(a.y + a.height, b.y + b.height) - y,
  }
}

/** Windows rounds bounds to physical pixels, so at a fractional scale they read back slightly changed. */
export const quantizationSlop = (system: SystemName): number => (system === 'win32' ? 2 : 0)

/** Returns the applied rectangle when every edge that was read back is within `slop` of it. */
export function logicalRect(readBack: Rectangle, applied: Rectangle | null, slop: number): Rectangle {
  if (!applied) return readBack
  const edges = ({ x, y, width, height }: Rectangle) => [x, y, x + width, y + height]
  const wanted = edges(applied)
  return edges(readBack).every((edge, i) => Math.abs(edge - wanted[i]!) <= slop) ? { ...applied } : readBack
}
