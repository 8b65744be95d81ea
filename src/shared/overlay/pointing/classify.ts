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
/** Height over width of a move that is no part of an underline, measured over this many points. */
const STEEP = { aspect: 0.4, stepDip: 12 }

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

/** Cuts off the steep moves, with which the pointer comes to an underline and leaves it. */
function levelParts(segment: readonly StrokePoint[]): StrokePoint[][] {
  const parts: StrokePoint[][] = []
  let last: Point | undefined
  for (const point of decimate(segment, STEEP.stepDip)) {
    const isLevel = last && Math.abs(point.y - last.y) <= STEEP.aspect * Math.abs(point.x - last.x)
    if (isLevel) parts.at(-1)!.push(point)
    else parts.push([point])
    last = point
  }
  return parts.map((part) => segment.filter(({ t }) => t >= part[0]!.t && t <= part.at(-1)!.t))
}

const gesture = (kind: Gesture['kind'], stroke: StrokePoint[]): Gesture => ({
  kind,
  points: capPoints(stroke, MAX_POINTS),
  rect: boundsOf(stroke),
})

/** A flat loop also passes for an underline, whose last points lie beyond the end of the loop. */
function isAfter(underline: readonly StrokePoint[], loop: readonly StrokePoint[]): boolean {
  const isSameStroke = underline[0]!.t < loop.at(-1)!.t
  return isSameStroke
    ? boundsOf(loop).width < boundsOf(underline).width / 2
    : underline.at(-1)!.t > loop.at(-1)!.t
}

/** Finds the last loop or underline in the pointer's path. */
export function classifyStroke(raw: readonly StrokePoint[]): StrokeOutcome {
  if (raw.length < MIN_POINTS) return { kind: 'none', reason: 'too-few-points' }
  if (isStationary(raw)) return { kind: 'none', reason: 'stationary' }
  const loop = latestLoop(decimate(raw))
  const underline = segmentAtPauses(raw)
    .map((segment) => decimate(segment))
    .flatMap((segment) => [...levelParts(segment), segment])
    .findLast(isUnderline)
  if (loop && !(underline && isAfter(underline, loop))) return gesture('loop', loop)
  return underline ? gesture('underline', underline) : { kind: 'none', reason: 'no-deliberate-stroke' }
}
