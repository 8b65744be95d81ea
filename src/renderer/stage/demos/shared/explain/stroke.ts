import { distance, type Point } from '../../../../../shared/desktop/frame.ts'
import type { CanvasRect } from '../../../canvas/anchors.ts'

const MAX_STROKE_POINTS = 256
const MIN_STEP = 0.5
const LOOP_MIN_BOX = 24
const LOOP_MIN_PATH = 80
const LOOP_PAD = 14
/** The loop runs on past its start. */
const LOOP_TURNS = 1.18
const LOOP_POINTS = 72

function boundsOf(points: readonly Point[]): CanvasRect {
  if (points.length === 0) return { x: 0, y: 0, w: 0, h: 0 }
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y }
}

export const pathLength = (points: readonly Point[]): number =>
  points.reduce((sum, point, i) => sum + (i > 0 ? distance(points[i - 1]!, point) : 0), 0)

/** Tells a drawn loop from a tap or a scribble. */
export function isLoopStroke(points: readonly Point[]): boolean {
  const { w, h } = boundsOf(points)
  return w >= LOOP_MIN_BOX && h >= LOOP_MIN_BOX && pathLength(points) >= LOOP_MIN_PATH
}

/** Adds a point. Returns the same stroke when the pointer has hardly moved. */
export function pushInk(stroke: readonly Point[], point: Point): readonly Point[] {
  const last = stroke.at(-1)
  if (last && distance(last, point) < MIN_STEP) return stroke
  return [...stroke, point].slice(-MAX_STROKE_POINTS)
}

const overlap = (from: number, size: number, otherFrom: number, otherSize: number) =>
  Math.max(0, Math.min(from + size, otherFrom + otherSize) - Math.max(from, otherFrom))

/** People circle loosely, so a loop over the middle or over half of the target also counts. */
export function loopSurrounds(stroke: readonly Point[], target: CanvasRect): boolean {
  if (stroke.length < 2 || target.w <= 0 || target.h <= 0) return false
  const box = boundsOf(stroke)
  const across = overlap(box.x, box.w, target.x, target.w)
  const down = overlap(box.y, box.h, target.y, target.h)
  if ((across * down) / (target.w * target.h) >= 0.5) return true
  const centerX = target.x + target.w / 2
  const centerY = target.y + target.h / 2
  const spansCenterX = box.x <= centerX && centerX <= box.x + box.w
  return spansCenterX && (down > 0 || (box.y <= centerY && centerY <= box.y + box.h))
}

const toTenth = (value: number) => Math.round(value * 10) / 10

/** The loop that Jarn draws around a target, slightly uneven like a hand's. */
export function loopAround({ x, y, w, h }: CanvasRect, pad = LOOP_PAD, n = LOOP_POINTS): Point[] {
  return Array.from({ length: n }, (_, i) => {
    const angle = -0.3 * Math.PI + (i / (n - 1)) * LOOP_TURNS * 2 * Math.PI
    const wobble = 1 + 0.035 * Math.sin(3 * angle + 0.7) + 0.02 * Math.sin(5 * angle)
    return {
      x: toTenth(x + w / 2 + Math.cos(angle) * (w / 2 + pad) * wobble),
      y: toTenth(y + h / 2 + Math.sin(angle) * (h / 2 + pad) * wobble),
    }
  })
}
