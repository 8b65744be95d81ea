/*
 * Turns an annotation's shapes into polylines and finds positions along them. A mark's few
 * defining points are first expanded into the line that is drawn; progress is then measured along
 * the length of that line, so the guide's tip follows the visible stroke and not the raw points.
 * The functions keep no state and leave their input arrays unchanged.
 */
import { distance, type Point } from '../../desktop/frame.ts'
import { clamp } from '../../util/clamp.ts'
import { numberOr } from '../../util/json.ts'
import type { AnnotationScene, ShapeKind } from './types.ts'

const CIRCLE_SEGMENTS = 48
const CURVE_SEGMENTS_PER_SPAN = 12

export const clamp01 = (share: unknown): number => clamp(numberOr(share, 0), 0, 1)

function ellipse([from, to]: readonly Point[]): Point[] {
  if (!from || !to) return []
  return Array.from({ length: CIRCLE_SEGMENTS + 1 }, (_, i) => {
    // Starts at the top; with y growing downwards, increasing angles run clockwise. The extra last
    // sample repeats the first and closes the outline.
    const angle = -Math.PI / 2 + (i / CIRCLE_SEGMENTS) * 2 * Math.PI
    return {
      x: (from.x + to.x + Math.abs(to.x - from.x) * Math.cos(angle)) / 2,
      y: (from.y + to.y + Math.abs(to.y - from.y) * Math.sin(angle)) / 2,
    }
  })
}

/** A Catmull-Rom spline through every point. */
function spline(points: readonly Point[]): Point[] {
  const along = (axis: 'x' | 'y', span: number, t: number) => {
    // Neighbours beyond either end are clamped to the end point, so the first and last spans need
    // no additional control points.
    const at = (offset: number) => points[clamp(span + offset, 0, points.length - 1)]![axis]
    const [a, b, c, d] = [at(-1), at(0), at(1), at(2)]
    return (
      0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t ** 2 + (3 * b - a - 3 * c + d) * t ** 3)
    )
  }
  const spans = points.slice(1).flatMap((_, span) =>
    Array.from({ length: CURVE_SEGMENTS_PER_SPAN }, (_, step) => {
      // Runs from 1/12 to 1, where the cubic equals the span's end point exactly. A span's start
      // is left out because the previous span, or the prepended first point, already supplies it.
      const t = (step + 1) / CURVE_SEGMENTS_PER_SPAN
      return { x: along('x', span, t), y: along('y', span, t) }
    }),
  )
  return [points[0]!, ...spans]
}

/** Returns the polyline that is drawn for a mark. */
export function sampleMark(kind: ShapeKind, points: readonly Point[]): Point[] {
  if (kind === 'circle') return ellipse(points)
  if (kind === 'polygon') return [...points, ...points.slice(0, 1)]
  return kind === 'curve' && points.length > 2 ? spline(points) : [...points]
}

const polylineLength = (points: readonly Point[]): number =>
  points.slice(1).reduce((sum, point, i) => sum + distance(points[i]!, point), 0)

export function pointAtProgress(points: readonly Point[], progress: number): Point | null {
  // The distance still to travel. For progress 0.75 on two segments of 10 it is 15; the first
  // segment takes 10, and the remaining 5 give a share of 0.5 in the second.
  let left = clamp01(progress) * polylineLength(points)
  for (const [i, to] of points.slice(1).entries()) {
    const from = points[i]!
    const length = distance(from, to)
    // Repeated points make a segment of length 0, where the division could yield NaN.
    const share = length === 0 ? 0 : left / length
    if (left <= length) return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
    left -= length
  }
  // Reached for a single point, for no points, or when rounding leaves a tiny remainder after the
  // last segment.
  return points.at(-1) ?? null
}

/** Returns the three points of an open arrow head at the end of the polyline. */
export function arrowHead(points: readonly Point[], size = 14): Point[] | null {
  const [from, tip] = points.slice(-2)
  if (!from || !tip) return null
  const direction = Math.atan2(tip.y - from.y, tip.x - from.x)
  const arm = (angle: number) => ({ x: tip.x - size * Math.cos(angle), y: tip.y - size * Math.sin(angle) })
  return [arm(direction - Math.PI / 7), tip, arm(direction + Math.PI / 7)]
}

const tenth = (value: number) => Math.round(value * 10) / 10

export const polylinePath = (points: readonly Point[]): string =>
  points.map(({ x, y }, i) => `${i === 0 ? 'M' : 'L'} ${tenth(x)} ${tenth(y)}`).join(' ')

/** For a path of length 1 with the dash pattern "1 1". */
export const strokeDashOffset = (progress: number): number => 1 - clamp01(progress)

export function guideTipFor({ marks, guide }: AnnotationScene): Point | null {
  // A resting guide already has its point; only one that rides a mark needs the sampling below. If
  // that mark is hidden or gone, there is no tip.
  if (!guide || 'point' in guide) return guide?.point ?? null
  const mark = marks.find(({ id, hidden }) => id === guide.markId && !hidden)
  return mark ? pointAtProgress(sampleMark(mark.kind, mark.points), mark.progress) : null
}
