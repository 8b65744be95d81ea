/*
 * Finds a free corner for a window's name; the result is relative to the window, not to the page.
 */
import type { Frame } from '../../../shared/ipc/windows.ts'

const INSET = 12
const HEIGHT = 28
const WIDTH_MAX = 150

const overlaps = (one: Frame, other: Frame) =>
  one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h && other.y < one.y + one.h

/** Returns the corner of a window where its name overlaps no other window, or undefined. */
export function labelPlace(
  target: Frame & { app: string },
  inFront: readonly Frame[],
): { x: number; y: number } | undefined {
  // The width is estimated from the name's length: 5 letters give 80, and from 14 on the cap of
  // 150 applies.
  const label = { w: Math.min(WIDTH_MAX, 40 + 8 * target.app.length), h: HEIGHT }
  const right = target.w - INSET - label.w
  const bottom = target.h - INSET - label.h
  const corners = [
    { x: INSET, y: INSET },
    { x: right, y: INSET },
    { x: INSET, y: bottom },
    { x: right, y: bottom },
  ]
  // The order of the corners is the order of preference.
  return corners.find(({ x, y }) => {
    const place = { x: target.x + x, y: target.y + y, ...label }
    return !inFront.some((front) => overlaps(place, front))
  })
}
