import type { Rectangle } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { asObject } from '../../../shared/util/json.ts'

/** A changed area of the screen: x, y, width and height in global points. */
export type DirtyRect = readonly [number, number, number, number]

export const isDirtyRect = (value: unknown): value is DirtyRect =>
  Array.isArray(value) && value.length === 4 && value.every(Number.isFinite)

/** Returns a copy of the value's frame when its numbers are finite and it has an area. */
export function validFrame(value: unknown): Frame | null {
  const { x, y, w, h } = (asObject(value) ?? {}) as unknown as Frame
  return [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0 ? { x, y, w, h } : null
}

export function parseBounds(value: unknown): Rectangle | null {
  const { x, y, width, height } = (asObject(value) ?? {}) as unknown as Rectangle
  return [x, y, width, height].every(Number.isFinite) ? { x, y, width, height } : null
}

export const sameBounds = (one: Rectangle, other: Rectangle): boolean =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height

/** Returns the frame enlarged on every side; a negative margin shrinks it. */
export const grown = ({ x, y, w, h }: Frame, margin: number): Frame => ({
  x: x - margin,
  y: y - margin,
  w: w + 2 * margin,
  h: h + 2 * margin,
})

export const liesInside = (inner: Frame, outer: Frame): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.w <= outer.x + outer.w &&
  inner.y + inner.h <= outer.y + outer.h

/** Edges count as inside. */
export const centreInside = ({ x, y, w, h }: Frame, outer: Frame): boolean =>
  liesInside({ x: x + w / 2, y: y + h / 2, w: 0, h: 0 }, outer)

/** The right and bottom edges belong to the neighbouring display. */
export function centreOnDisplay({ x, y, w, h }: Frame, display: Rectangle): boolean {
  const [left, top] = [x + w / 2 - display.x, y + h / 2 - display.y]
  return left >= 0 && top >= 0 && left < display.width && top < display.height
}

export const rectKey = (rect: readonly number[]): string => rect.map(Math.round).join(',')
