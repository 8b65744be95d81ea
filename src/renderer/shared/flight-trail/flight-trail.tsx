/*
 * Draws a fading ribbon behind a moving point on a canvas that covers the page. Positions from
 * `source` are stored with their arrival time, and each frame drops the expired ones, clears the
 * canvas and redraws the rest. The effect owns the points and the frame id, so a new position
 * doesn't render the component again.
 */
import { useEffect, useRef } from 'react'
import { distance, type Point } from '../../../shared/desktop/frame.ts'
import { prefersReducedMotion } from '../reduced-motion.ts'
import { fitCanvas } from './fit-canvas.ts'

const TRAIL_LIFE_MS = 420
const HEAD_W = 10
const TAIL_W = 1.5
const PEAK_ALPHA = 0.55
/** The trail starts behind the character, not under it. */
const HEAD_GAP = 26
const CORE_RGB = '79, 182, 255'
const GLOW_RGB = '120, 200, 255'

type TimedPoint = Point & { t: number }

/**
 * Smooths the edge by curving between the midpoints of its segments, with the points themselves as
 * controls. The last curve stops at a midpoint, so a straight line finishes the edge. The caller
 * must have moved the path to the edge's start.
 */
function traceEdge(context: CanvasRenderingContext2D, edge: readonly Point[]): void {
  for (const [i, to] of edge.slice(1).entries()) {
    const from = edge[i]!
    context.quadraticCurveTo(from.x, from.y, (from.x + to.x) / 2, (from.y + to.y) / 2)
  }
  context.lineTo(edge.at(-1)!.x, edge.at(-1)!.y)
}

function drawRibbon(context: CanvasRenderingContext2D, line: readonly TimedPoint[], now: number): void {
  const freshness = ({ t }: TimedPoint) => Math.max(0, 1 - (now - t) / TRAIL_LIFE_MS)
  // A new point gives a half width of 5. At 210 ms freshness is 0.5, so the width is 5.75 and the
  // half 2.875.
  const halfWidth = (point: TimedPoint) => (TAIL_W + (HEAD_W - TAIL_W) * freshness(point)) / 2
  const edge = (side: 1 | -1) =>
    line.map((point, i) => {
      // An end point stands in for its missing neighbour. The offset is at right angles to the
      // line from `before` to `after`, and `|| 1` avoids dividing by zero when those two coincide.
      const [before = point, after = point] = [line[i - 1], line[i + 1]]
      const scale = (side * halfWidth(point)) / (distance(before, after) || 1)
      return { x: point.x - (after.y - before.y) * scale, y: point.y + (after.x - before.x) * scale }
    })
  // The right edge is reversed so that the outline runs from tail to tip, around the tip's arc and
  // back to the tail.
  const [left, right] = [edge(1), edge(-1).toReversed()]
  const [tail, tip] = [line[0]!, line.at(-1)!]
  const direction = ({ x, y }: Point) => Math.atan2(y - tip.y, x - tip.x)

  const fill = context.createLinearGradient(tail.x, tail.y, tip.x, tip.y)
  fill.addColorStop(0, `rgba(${CORE_RGB}, 0)`)
  fill.addColorStop(1, `rgba(${CORE_RGB}, ${(PEAK_ALPHA * freshness(tip)).toFixed(3)})`)
  Object.assign(context, { fillStyle: fill, shadowColor: `rgba(${GLOW_RGB}, 0.55)`, shadowBlur: 10 })
  context.beginPath()
  context.moveTo(left[0]!.x, left[0]!.y)
  traceEdge(context, left)
  context.arc(tip.x, tip.y, halfWidth(tip), direction(left.at(-1)!), direction(right[0]!), true)
  traceEdge(context, right)
  context.fill()
}

interface FlightTrailProps {
  /** Subscribes to the character's positions. Returns an unsubscribe function. */
  source(listener: (point: Point) => void): () => void
  className: string | undefined
}

/** The comet tail behind the flying character. It requests frames only while it has points. */
export function FlightTrail({ source, className }: FlightTrailProps) {
  const canvas = useRef<HTMLCanvasElement>(null)

  useEffect(() => {
    if (prefersReducedMotion()) return
    const { context, stopFitting } = fitCanvas(canvas.current!)
    let points: TimedPoint[] = []
    let frame = 0

    function draw(): void {
      const now = performance.now()
      points = points.filter(({ t }) => now - t <= TRAIL_LIFE_MS)
      context.clearRect(0, 0, innerWidth, innerHeight)
      // The gap is measured from the newest point, so a slow or short move may leave fewer than
      // two points and draw nothing.
      const line = points.filter((point) => distance(point, points.at(-1)!) >= HEAD_GAP)
      if (line.length >= 2) drawRibbon(context, line, now)
      // Zero marks the loop as stopped, which lets the next position start it again without ever
      // running two loops.
      frame = points.length > 0 ? requestAnimationFrame(draw) : 0
    }

    const unsubscribe = source(({ x, y }) => {
      const last = points.at(-1)
      if (!Number.isFinite(x + y) || (last && distance(last, { x, y }) < 0.5)) return
      points.push({ x, y, t: performance.now() })
      frame ||= requestAnimationFrame(draw)
    })
    return () => {
      unsubscribe()
      stopFitting()
      cancelAnimationFrame(frame)
    }
  }, [source])

  return <canvas ref={canvas} className={className} aria-hidden="true" tabIndex={-1} />
}
