import { type Frame, sameFrame } from '../../../shared/desktop/frame.ts'

/** In whole points, as the helper's callers expect. */
export function rounded({ x, y, w, h }: Frame): Frame {
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, w: Math.round(x + w) - left, h: Math.round(y + h) - top }
}

/**
 * Whether both are the same window. The accessibility tree doesn't tell a window's number, and the window server
 * doesn't know its element, but both know its place.
 */
export const isSamePlace = (one: Frame | undefined, other: Frame | undefined): boolean =>
  one !== undefined && other !== undefined && sameFrame(rounded(one), rounded(other))
