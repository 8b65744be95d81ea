import { useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { type Release, releaseAll } from '../../../kit/kernel/events.ts'
import { type GlassView, getGlassEngine } from '../../engine/engine.ts'
import type { LensModel, Optics, Shape } from '../../engine/lens.ts'
import { paintPage } from '../../painter/draw-dom.ts'
import { watchHost } from '../../surfaces/watch-host.ts'

/** The room around the control for glass that reaches beyond it. */
const PAD = 16

/** A control that paints itself. Positions are CSS pixels from the corner of its border box. */
interface DrawnControl {
  /** Moves by `dt` seconds, or to the end when `still`. Returns whether it still moves. */
  step(dt: number, still: boolean): boolean
  /** Paints what lies under the glass. */
  paint(ctx: CanvasRenderingContext2D, root: HTMLElement): void
  glass(root: HTMLElement): { body: Shape; optics: Optics }
}

function fillPlainly(ctx: CanvasRenderingContext2D, { body, optics }: ReturnType<DrawnControl['glass']>) {
  ctx.fillStyle = `rgb(${optics.tint.map((part) => part * 255).join(' ')})`
  ctx.shadowColor = `rgb(0 0 0 / ${optics.shadowAlpha})`
  ctx.shadowBlur = optics.shadowBlur
  ctx.beginPath()
  ctx.roundRect(body.x - body.hx, body.y - body.hy, 2 * body.hx, 2 * body.hy, body.radius)
  ctx.fill()
}

/**
 * Draws a control into a canvas that is its child, with one piece of glass on it. Without WebGL 2 the glass is a plain
 * shape in the colour of its tint, and doesn't move.
 */
export function useGlassCanvas(control: DrawnControl) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const redraw = useRef<() => void>(undefined)
  const stats = useRef({ renders: 0, ms: 0 })
  const step = useEffectEvent((dt: number, still: boolean) => control.step(dt, still))
  const paint = useEffectEvent((ctx: CanvasRenderingContext2D, root: HTMLElement) => control.paint(ctx, root))
  const glass = useEffectEvent((root: HTMLElement) => control.glass(root))

  useEffect(() => {
    const canvas = canvasRef.current!
    const root = canvas.parentElement!
    const ctx = canvas.getContext('2d')!

    /** Draws in the coordinates of the control. */
    function inControl(draw: () => void) {
      ctx.save()
      ctx.scale(devicePixelRatio, devicePixelRatio)
      ctx.translate(PAD, PAD)
      draw()
      ctx.restore()
    }
    function drawPlainly() {
      const [width, height] = [root.offsetWidth + 2 * PAD, root.offsetHeight + 2 * PAD]
      canvas.hidden = false
      canvas.width = width * devicePixelRatio
      canvas.height = height * devicePixelRatio
      Object.assign(canvas.style, {
        left: `${-PAD}px`,
        top: `${-PAD}px`,
        width: `${width}px`,
        height: `${height}px`,
      })
      step(0, true)
      inControl(() => {
        paint(ctx, root)
        fillPlainly(ctx, glass(root))
      })
    }
    let beganAt = 0
    function lens(): LensModel {
      beganAt = performance.now()
      const [width, height] = [root.offsetWidth + 2 * PAD, root.offsetHeight + 2 * PAD]
      const { body, optics } = glass(root)
      return {
        left: -PAD - root.clientLeft,
        top: -PAD - root.clientTop,
        width,
        height,
        body: { ...body, x: body.x + PAD, y: body.y + PAD },
        optics,
        blur: 0,
        paint(behind, part) {
          const { left, top } = root.getBoundingClientRect()
          paintPage(behind, canvas, { left: left - PAD, top: top - PAD }, part)
          behind.translate(PAD, PAD)
          paint(behind, root)
        },
      }
    }

    const engine = getGlassEngine()
    let remove: Release | undefined
    if (engine) {
      const view: GlassView = {
        canvas,
        step,
        lens,
        drawn() {
          inControl(() => {
            ctx.globalCompositeOperation = 'destination-over'
            paint(ctx, root)
          })
          const { renders, ms } = stats.current
          stats.current = { renders: renders + 1, ms: ms + performance.now() - beganAt }
        },
        lost() {
          redraw.current = drawPlainly
          drawPlainly()
        },
        dirty: true,
        repaint: false,
        isVisible: true,
      }
      remove = engine.add(view)
      redraw.current = () => {
        view.dirty = true
        engine.wake()
      }
    } else {
      console.warn('Liquid glass renderer unavailable')
      redraw.current = drawPlainly
      drawPlainly()
    }
    const update = () => redraw.current?.()
    return releaseAll([
      remove,
      watchHost(root, update, () => {}),
      () => {
        redraw.current = undefined
      },
    ])
  }, [])

  // Any render may have changed what the control shows.
  useEffect(() => redraw.current?.())

  return {
    canvasRef,
    invalidate: useCallback(() => redraw.current?.(), []),
    /** How often the glass was drawn, and how long that took in all. */
    stats: useCallback(() => stats.current, []),
  }
}
