import { ramp } from '../../motion/ramp.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Shape } from '../engine/lens.ts'

/** The height leads and the width follows, so that the glass seems to flow out of the button. */
const OPEN_HEIGHT = { omega: 22, zeta: 0.8 }
const OPEN_WIDTH = { omega: 17, zeta: 0.72 }
const CLOSE = { omega: 20, zeta: 1 }
/** The content is gone before the glass is back in the button. */
const CONTENT_OUT_S = 0.1

const between = (from: number, to: number, share: number) => from + (to - from) * share

/** How far the glass of a popover has come out of its trigger. */
export function createPopupMotion() {
  const width: SpringState = { x: 0, v: 0 }
  const height: SpringState = { x: 0, v: 0 }
  let content = 0

  return {
    step(isOpen: boolean, dt: number, still: boolean): boolean {
      const target = isOpen ? 1 : 0
      if (still) {
        for (const spring of [width, height]) Object.assign(spring, { x: target, v: 0 })
        content = target
        return false
      }
      const isWidening = stepSpring(width, target, isOpen ? OPEN_WIDTH : CLOSE, dt)
      const isGrowing = stepSpring(height, target, isOpen ? OPEN_HEIGHT : CLOSE, dt)
      content = isOpen
        ? ramp(0.35, 0.9, Math.min(width.x, height.x))
        : Math.max(0, content - dt / CONTENT_OUT_S)
      return isWidening || isGrowing
    },
    /** The opacity of the content. */
    content: () => content,
    shape: (trigger: Shape, panel: Shape): Shape => ({
      x: between(trigger.x, panel.x, width.x),
      y: between(trigger.y, panel.y, height.x),
      hx: Math.max(between(trigger.hx, panel.hx, width.x), 1),
      hy: Math.max(between(trigger.hy, panel.hy, height.x), 1),
      radius: between(trigger.radius, panel.radius, Math.min(Math.max(height.x, 0), 1)),
    }),
  }
}
