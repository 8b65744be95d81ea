/*
 * Animates snow on a canvas until its envelope reports the end. The crystals get random shares of
 * the page once per mount, and each frame works out their positions from the clock without
 * changing them. A new snow state restarts the effect and its elapsed time, but the crystals and
 * the strength reached so far carry over.
 */
import { useEffect, useRef } from 'react'
import type { SnowState } from '../../../shared/overlay/snow/state.ts'
import { fitCanvas } from '../../shared/flight-trail/fit-canvas.ts'
import { stepSnowEnvelope } from './envelope.ts'

const CRYSTALS = 140
/**
 * Crystals wrap this far beyond the top and bottom. Their largest radius is 11, so the jump
 * happens out of sight.
 */
const MARGIN = 20

/** Positions are shares of the page. `depth` makes the nearer crystals larger, faster and brighter. */
const createCrystal = () => ({
  x: Math.random(),
  y: Math.random(),
  depth: Math.random() ** 2,
  phase: Math.random() * 2 * Math.PI,
})

/** Draws six arms, each with two branches, around the origin. */
function drawCrystal(context: CanvasRenderingContext2D, radius: number): void {
  function line(x: number, y: number, angle: number, length: number): void {
    context.moveTo(x, y)
    context.lineTo(x + length * Math.cos(angle), y + length * Math.sin(angle))
  }
  context.beginPath()
  for (let arm = 0; arm < 6; arm++) {
    const angle = (arm * Math.PI) / 3
    line(0, 0, angle, radius)
    for (const turn of [0.55, -0.55])
      line(0.6 * radius * Math.cos(angle), 0.6 * radius * Math.sin(angle), angle + turn, 0.34 * radius)
  }
  context.stroke()
}

function drawSnow(
  context: CanvasRenderingContext2D,
  crystals: ReturnType<typeof createCrystal>[],
  seconds: number,
  strength: number,
) {
  const height = innerHeight + 2 * MARGIN
  context.clearRect(0, 0, innerWidth, innerHeight)
  for (const { x, y, depth, phase } of crystals) {
    context.save()
    // On a page 960 high the cycle is 1000: a crystal with y 0.5 and depth 0 is at (500 + 20 * 28)
    // % 1000 - 20 = 40 after 20 seconds.
    context.translate(
      x * innerWidth + Math.sin(phase + seconds * 0.6) * (12 + 24 * depth),
      ((y * height + seconds * (28 + 70 * depth)) % height) - MARGIN,
    )
    // The cosine of the phase gives crystals different speeds and directions of turning.
    context.rotate(phase + seconds * 0.5 * Math.cos(phase))
    // The blue rim keeps a crystal visible over a white window.
    for (const [strokeStyle, lineWidth] of [
      ['#5b93ff66', 2.8],
      ['#fff', 1.2],
    ]) {
      Object.assign(context, {
        strokeStyle,
        lineWidth,
        lineCap: 'round',
        globalAlpha: strength * (0.55 + 0.45 * depth),
      })
      drawCrystal(context, 3 + 8 * depth)
    }
    // Without this the shifts and turns would add up from crystal to crystal.
    context.restore()
  }
}

export function SnowfallOverlay({ snow, onDone }: { snow: SnowState; onDone(snow: SnowState): void }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Kept when the state changes, so that a stop fades out the crystals where they are.
  const fall = useRef({ crystals: Array.from({ length: CRYSTALS }, createCrystal), envelope: 0 }).current

  useEffect(() => {
    const { context, stopFitting } = fitCanvas(canvas.current!)
    const startedAt = performance.now()
    let lastAt = startedAt
    let frame = requestAnimationFrame(function draw() {
      const now = performance.now()
      const step = stepSnowEnvelope({
        ...snow,
        envelope: fall.envelope,
        elapsedMs: now - startedAt,
        dtMs: now - lastAt,
      })
      lastAt = now
      fall.envelope = step.envelope
      // Takes the clock and not the elapsed time, so the crystals do not jump when the effect
      // restarts.
      drawSnow(context, fall.crystals, now / 1000, step.envelope)
      // No further frame is requested after the end, so onDone runs once per run of the effect.
      if (step.done) onDone(snow)
      else frame = requestAnimationFrame(draw)
    })
    return () => {
      stopFitting()
      cancelAnimationFrame(frame)
    }
  }, [snow, onDone, fall])

  return <canvas ref={canvas} className="jarn-overlay-snow" aria-hidden="true" tabIndex={-1} />
}
