import type { Point } from '../../desktop/frame.ts'
import { latestLoop } from './loop.ts'
import {
  boundsOf,
  capPoints,
  decimate,
  pathLength,
  type StrokeBox,
  type StrokePoint,
  segmentAtPauses,
} from './path.ts'
import { POINTING } from './thresholds.ts'

const MIN_POINTS = 4
const MAX_POINTS = 240
/** A short underline may still be this tall. */
const UNDERLINE_HEIGHT_ALLOWED = 10

export interface Gesture {
  kind: 'loop' | 'underline'
  points: StrokePoint[]
  rect: StrokeBox
}

type StrokeOutcome =
  Gesture | { kind: 'none'; reason: 'too-few-points' | 'stationary' | 'no-deliberate-stroke' }

export function isStationary(points: readonly Point[]): boolean {
  const { width, height } = boundsOf(points)
  return pathLength(points) < POINTING.minPathDip || Math.max(width, height) < POINTING.stationaryDip
}

/** The lengths of the passes to the left and to the right. */
function horizontalLegs(segment: readonly Point[]): number[] {
  const turns = [segment[0]!.x]
  let direction = 0
  for (const [at, { x }] of segment.slice(1).entries()) {
    const before = segment[at]!.x
    if (Math.abs(x - before) < 1) continue
    if (direction === -Math.sign(x - before)) turns.push(before)
    direction = Math.sign(x - before)
  }
  return turns.map((x, at) => Math.abs((turns[at + 1] ?? segment.at(-1)!.x) - x))
}

/** A single pass is an ordinary move of the pointer, so the user must go back over the spot. */
function isUnderline(segment: readonly Point[]): boolean {
  const { underlineMinWidth, underlineMaxHeight, underlineMaxAspect, underlineMinReturn } = POINTING
  const { width, height } = boundsOf(segment)
  const maxHeight = Math.min(
    underlineMaxHeight,
    Math.max(UNDERLINE_HEIGHT_ALLOWED, underlineMaxAspect * width),
  )
  if (segment.length < MIN_POINTS || width < underlineMinWidth || height > maxHeight) return false
  return horizontalLegs(segment).filter((leg) => leg >= underlineMinReturn * width).length >= 2
}

const gesture = (kind: Gesture['kind'], stroke: StrokePoint[]): Gesture => ({
  kind,
  points: capPoints(stroke, MAX_POINTS),
  rect: boundsOf(stroke),
})

/** Finds the last loop or underline in the pointer's path. */
export function classifyStroke(raw: readonly StrokePoint[]): StrokeOutcome {
  if (raw.length < MIN_POINTS) return { kind: 'none', reason: 'too-few-points' }
  if (isStationary(raw)) return { kind: 'none', reason: 'stationary' }
  const loop = latestLoop(decimate(raw))
  const underline = segmentAtPauses(raw)
    .map((segment) => decimate(segment))
    .findLast(isUnderline)
  if (loop && (!underline || loop.at(-1)!.t >= underline.at(-1)!.t)) return gesture('loop', loop)
  return underline ? gesture('underline', underline) : { kind: 'none', reason: 'no-deliberate-stroke' }
}
