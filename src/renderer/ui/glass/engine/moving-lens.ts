import type { Release } from '../../kit/kernel/events.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import { drawDom, paintPage } from '../painter/draw-dom.ts'
import { type GlassView, getGlassEngine } from './engine.ts'
import type { Optics, Shape } from './lens.ts'

const TRAVEL = { omega: 20, zeta: 0.78 }
/** A lens that is dragged stays under the pointer. */
const DRAG = { omega: 55, zeta: 1 }
const CLEAR = { omega: 22, zeta: 0.7 }
/** How much larger the lens is while it is clear, and what lies on it. */
const SWELL_PX = 4
const MAGNIFY = 0.06
const PAD = 24
/** The light that follows the pointer in a lens that is held. */
const POINTER_LIGHT = 0.25

const LENS: Omit<Optics, 'tint' | 'cover'> = {
  rim: 12,
  refract: 12,
  dispersion: 0.1,
  gather: 0.1,
  edge: [1, 1, 1],
  edgeAlpha: 0.9,
  shadowAlpha: 0.22,
  shadowBlur: 10,
  shadowOffset: 3,
}

interface MovingLensOptions {
  /** Where the lens belongs, in the root's border box. */
  target(): Shape | undefined
  /** The colour of what the lens stands for at rest. */
  color(): Optics['tint']
  /** Where the user holds it, from the corner of the root's border box. */
  heldAt(): { x: number; y: number } | undefined
  /** The parts of the control that lie on the glass, and their colour there. */
  front(): { parts: HTMLElement[]; ink: string }
}

/**
 * Shows a lens of clear glass over a control while its chosen part moves or is held. Meanwhile the control has
 * `data-glass-moving`, and hides what the lens stands for. Returns nothing where no glass can be drawn.
 */
export function attachMovingLens(
  canvas: HTMLCanvasElement,
  root: HTMLElement,
  { target, color, heldAt, front }: MovingLensOptions,
): { wake(): void; place(): void; release: Release } | undefined {
  const engine = getGlassEngine()
  if (!engine) return
  const sides = ['x', 'y', 'hx', 'hy', 'radius'] as const
  const shape = Object.fromEntries(sides.map((side) => [side, { x: 0, v: 0 }])) as Record<
    (typeof sides)[number],
    SpringState
  >
  const clear: SpringState = { x: 0, v: 0 }
  const isHeld = () => heldAt() !== undefined
  let isPlaced = false
  let isTravelling = false
  let isShown = false

  function setShown(next: boolean) {
    if (next === isShown) return
    isShown = next
    view.dirty = true
    root.toggleAttribute('data-glass-moving', next)
  }

  const view: GlassView = {
    canvas,
    step(dt, still) {
      const goal = target()
      if (!goal || still || !isPlaced) {
        for (const side of sides) Object.assign(shape[side], { x: goal?.[side] ?? 0, v: 0 })
        Object.assign(clear, { x: 0, v: 0 })
        isPlaced = goal !== undefined
        setShown(false)
        // A lens that was placed anew is shown from the next frame on.
        return isPlaced && !still && isHeld()
      }
      const settled = { x: 0.05, v: 0.5 }
      // Every side moves, also after one that is still moving.
      const isMoving = sides
        .map((side) => stepSpring(shape[side], goal[side], isHeld() ? DRAG : TRAVEL, dt, settled))
        .some(Boolean)
      const isFar = Math.hypot(shape.x.x - goal.x, shape.y.x - goal.y) > 2
      const isClearing = stepSpring(clear, isHeld() || isFar ? 1 : 0, CLEAR, dt)
      // A flash marks the arrival.
      if (isTravelling && !isFar && !isHeld()) engine.light(view, { brief: true })
      isTravelling = isFar
      const isChanging = isMoving || isClearing || engine.isLit(view)
      setShown(isChanging || isHeld())
      return isChanging
    },
    lens() {
      if (!isShown) return
      const width = root.offsetWidth + 2 * PAD
      const height = root.offsetHeight + 2 * PAD
      const share = Math.min(Math.max(clear.x, 0), 1)
      const swell = SWELL_PX * clear.x
      const box = root.getBoundingClientRect()
      const origin = { left: box.left - PAD, top: box.top - PAD }
      const { parts, ink } = front()
      const [x, y] = [shape.x.x + PAD, shape.y.x + PAD]
      const pointer = heldAt()
      return {
        left: -PAD - root.clientLeft,
        top: -PAD - root.clientTop,
        width,
        height,
        body: {
          x,
          y,
          hx: Math.max(shape.hx.x + swell, 1),
          hy: Math.max(shape.hy.x + swell, 1),
          radius: Math.max(shape.radius.x + swell, 0),
        },
        optics: { ...LENS, tint: color(), cover: 1 - 0.88 * share },
        blur: 0,
        glow: pointer && {
          x: pointer.x + PAD,
          y: pointer.y + PAD,
          radius: 2 * shape.hy.x,
          amount: POINTER_LIGHT * share,
        },
        paint: (ctx, part) => paintPage(ctx, canvas, origin, part, { beside: parts }),
        front(ctx) {
          const scale = 1 + MAGNIFY * share
          ctx.translate(x, y)
          ctx.scale(scale, scale)
          ctx.translate(-x, -y)
          for (const part of parts) drawDom(ctx, part, { origin, ink, onStale: engine.wake })
        },
      }
    },
    lost: () => setShown(false),
    dirty: false,
    repaint: false,
    isVisible: true,
  }
  const remove = engine.add(view)
  return {
    wake: engine.wake,
    /** Puts the lens where it belongs now, without a way there. */
    place() {
      isPlaced = false
      engine.wake()
    },
    release() {
      remove()
      setShown(false)
    },
  }
}
