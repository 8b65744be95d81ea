import { asObject } from '../util/json.ts'

export interface Point {
  x: number
  y: number
}

export const distance = (from: Point, to: Point): number => Math.hypot(to.x - from.x, to.y - from.y)

/** In screen points, from the top left of the primary display. */
export interface Frame {
  x: number
  y: number
  w: number
  h: number
}

export const frameOf = ({ x, y, width: w, height: h }: Point & { width: number; height: number }): Frame => ({
  x,
  y,
  w,
  h,
})

/** Returns a copy of the value's frame when its numbers are finite and it has an area. */
export function validFrame(value: unknown): Frame | null {
  const { x, y, w, h } = (asObject(value) ?? {}) as unknown as Frame
  return [x, y, w, h].every(Number.isFinite) && w > 0 && h > 0 ? { x, y, w, h } : null
}

export const sameFrame = (one: Frame, other: Frame): boolean =>
  one.x === other.x && one.y === other.y && one.w === other.w && one.h === other.h

export const centreOf = ({ x, y, w, h }: Frame): Point => ({ x: x + w / 2, y: y + h / 2 })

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

/** Returns the smallest frame that holds them all. */
export function frameAround(frames: readonly Frame[]): Frame {
  const [x, y] = [Math.min(...frames.map((each) => each.x)), Math.min(...frames.map((each) => each.y))]
  return {
    x,
    y,
    w: Math.max(...frames.map((each) => each.x + each.w)) - x,
    h: Math.max(...frames.map((each) => each.y + each.h)) - y,
  }
}

/** Edges count as inside. */
export const pointInside = ({ x, y }: Point, outer: Frame): boolean => liesInside({ x, y, w: 0, h: 0 }, outer)

/** Edges count as inside. */
export const centreInside = (inner: Frame, outer: Frame): boolean => pointInside(centreOf(inner), outer)

/** Returns the point or frame in coordinates that start at `origin`. */
export const relativeTo = <Place extends Point>(place: Place, origin: Point): Place => ({
  ...place,
  x: place.x - origin.x,
  y: place.y - origin.y,
})
