import { ramp } from '../../motion/ramp.ts'
import { bouncing, type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Shape } from '../engine/lens.ts'
import { between, HOME, type PopupMotion } from './popup-motion.ts'

const OPEN = bouncing(0.68, 0.18)
const CLOSE = bouncing(0.5, 0.1)
const SETTLED = { x: 0.002, v: 0.05 }
/** The height grows ahead of the width. */
const LEAD = 1.6
const FOLLOW = 1.4
/** On the way the corners are rounder than those of the menu, as a share of the shorter side. */
const ROUND = { share: 0.34, from: 0.35, until: 0.8 }
const CONTENT = { from: 0.4, until: 0.9, blurPx: 6, outS: 0.12 }
/** The label of the button is gone by then. */
const LABEL_GONE = 0.1

/** The glass grows from the button to the size of the menu, and uncovers its items where they stand. */
export function createMenuMotion(): PopupMotion {
  const open: SpringState = { x: 0, v: 0 }
  let isOpening = false
  let content = 0

  return {
    step(isOpen, dt, still) {
      isOpening = isOpen
      const target = isOpen ? 1 : 0
      if (still) Object.assign(open, { x: target, v: 0 })
      const isMoving = !still && stepSpring(open, target, isOpen ? OPEN : CLOSE, dt, SETTLED)
      const shown = ramp(CONTENT.from, CONTENT.until, open.x)
      content = isOpen ? shown : Math.min(shown, Math.max(0, content - dt / CONTENT.outS))
      return isMoving
    },
    isHome: () => !isOpening && open.x < HOME,
    glass: () => ramp(0, LABEL_GONE, open.x),
    content: () => ({ opacity: content, blur: CONTENT.blurPx * (1 - content), ride: 'clip' }),
    shape(trigger: Shape, panel: Shape): Shape {
      const way = Math.max(open.x, 0)
      const lead = way < 1 ? 1 - (1 - way) ** LEAD : way
      const follow = way ** FOLLOW
      const hx = Math.max(between(trigger.hx, panel.hx, follow), 1)
      const hy = Math.max(between(trigger.hy, panel.hy, lead), 1)
      const round = Math.max(2 * ROUND.share * Math.min(hx, hy), panel.radius)
      const own = between(trigger.radius, round, ramp(0, ROUND.from, way))
      return {
        x: between(trigger.x, panel.x, follow),
        y: between(trigger.y, panel.y, lead),
        hx,
        hy,
        radius: between(own, panel.radius, ramp(ROUND.from, ROUND.until, way)),
      }
    },
  }
}
