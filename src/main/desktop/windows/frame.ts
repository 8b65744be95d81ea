/*
 * Does the geometry on window and display frames: checking a frame, measuring how far two overlap
 * and choosing the nearest display.
 */
import { centreOf } from '../../../shared/desktop/frame.ts'
import type { Frame } from '../../../shared/ipc/windows.ts'

const SIDES = ['x', 'y', 'w', 'h'] as const

/**
 * Always in the order x, y, w, h, with undefined for a missing side, which makes `isFrame` refuse
 * the frame.
 */
export const sidesOf = (frame: Partial<Frame>): (number | undefined)[] => SIDES.map((side) => frame[side])

/** Whether the frame is valid for a window. */
export const isFrame = (frame: Partial<Frame>): frame is Frame =>
  sidesOf(frame).every(Number.isFinite) && frame.w! >= 1 && frame.h! >= 1

/**
 * Frames that only touch, or lie apart, give 0.
 */
export function overlapArea(one: Frame, other: Frame): number {
  // Spans 0 to 100 and 60 to 160 give 100 - 60 = 40. The result is negative when there is a gap.
  const w = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x)
  const h = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y)
  // Each side is limited separately, since two negative ones would multiply to a positive area.
  return Math.max(0, w) * Math.max(0, h)
}

/**
 * Measured between centres, not edges, so a large display can be farther away than a small one
 * beside it.
 */
function centreDistance(one: Frame, other: Frame): number {
  const [a, b] = [centreOf(one), centreOf(other)]
  return Math.hypot(a.x - b.x, a.y - b.y)
}

/** Returns the nearest display to the frame; the first one on a tie. */
export const nearest = <Display extends { bounds: Frame }>(
  frame: Frame,
  displays: readonly Display[],
): Display | undefined =>
  displays.toSorted(
    (one, other) => centreDistance(one.bounds, frame) - centreDistance(other.bounds, frame),
  )[0]
