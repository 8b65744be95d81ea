import { ramp } from '../../motion/ramp.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Shape } from '../engine/lens.ts'

/** The height leads and the width follows, so that the glass seems to flow out of the button. */
const OPEN_HEIGHT = { omega: 22, zeta: 0.8 }
const OPEN_WIDTH = { omega: 17, zeta: 0.72 }
const CLOSE = { omega: 20, zeta: 1 }
/** The opening throws the button down, in pixels per second. The glass comes out as it swings back. */
const THROW = 226
const SWING = { omega: 17.5, zeta: 0.6 }
const OUT_AFTER_S = 0.07
/** The panel rises this far above its place, and then lands. */
const LIFT_PX = 14
const LAND_AFTER_S = 0.17
const LAND = { omega: 18, zeta: 1 }
/** The content is gone before the glass is back in the button. */
const CONTENT_OUT_S = 0.1
const CONTENT_BLUR_PX = 5.5
/** The button and the glass that takes its place change over in this time, and on the way back in this last part. */
const CHANGE_OVER_S = 0.06
const CHANGE_BACK = 0.12
/** What nobody sees move any more counts as settled, so that the page isn't painted for it. */
const SETTLED_SHARE = { x: 0.001, v: 0.05 }
const SETTLED_PX = { x: 0.1, v: 2 }
/** From here on the glass counts as back in the button. */
export const HOME = 0.01
/** When the items of a list begin to arrive, as a share of the way, and how long each of them takes. */
const ITEMS_AT = 0.5
const ITEM_GAP_S = 0.035
const ITEM_FADE_S = 0.16

interface PopupContent {
  opacity: number
  /** In CSS pixels. */
  blur: number
  /** How it goes with the glass: scaled to fit it, cut to it, or only moved up and down with it. */
  ride: 'scale' | 'clip' | 'slide'
}

/** How the glass of a popover comes out of its trigger and goes back into it. */
export interface PopupMotion {
  /** Returns whether it still moves. */
  step(isOpen: boolean, dt: number, still: boolean): boolean
  isHome(): boolean
  /** The opacity of the glass. The trigger has the rest. */
  glass(): number
  content(): PopupContent
  /** How far an item of a list has arrived, from 0 to 1, by its place in the list. */
  item?(index: number): number
  shape(trigger: Shape, panel: Shape): Shape
}

export const between = (from: number, to: number, share: number) => from + (to - from) * share

/**
 * Throws the button down, and lets the glass come out as it swings back. With `arriving` the items of the content appear
 * one after the other.
 */
export function createPopupMotion(arriving = false): PopupMotion {
  const width: SpringState = { x: 0, v: 0 }
  const height: SpringState = { x: 0, v: 0 }
  const sway: SpringState = { x: 0, v: 0 }
  const lift: SpringState = { x: 0, v: 0 }
  let wasOpen = false
  /** The time since it began to open or close. */
  let age = 0
  let content = 0
  let glass = 0
  /** The time since the items began to arrive, and until the last one that was asked for is there. */
  let arrival = 0
  let arrived = 0

  const isHome = () => !wasOpen && Math.max(width.x, height.x) < HOME

  function jump(target: number) {
    for (const spring of [width, height]) Object.assign(spring, { x: target, v: 0 })
    for (const spring of [sway, lift]) Object.assign(spring, { x: 0, v: 0 })
    content = target
    glass = target
    arrival = target * Number.MAX_SAFE_INTEGER
    // Nothing is left to wait for.
    age = Number.POSITIVE_INFINITY
  }

  return {
    step(isOpen, dt, still) {
      if (isOpen && !wasOpen && isHome()) {
        sway.v = THROW
        lift.x = 1
      }
      age = isOpen === wasOpen ? age + dt : 0
      wasOpen = isOpen
      if (still) {
        jump(isOpen ? 1 : 0)
        return false
      }
      // Glass that is already outside doesn't wait.
      const isOut = isOpen && (age >= OUT_AFTER_S || height.x > HOME)
      const target = isOut ? 1 : 0
      const isLanding = !isOpen || age >= LAND_AFTER_S
      const isMoving = [
        stepSpring(width, target, isOpen ? OPEN_WIDTH : CLOSE, dt, SETTLED_SHARE),
        stepSpring(height, target, isOpen ? OPEN_HEIGHT : CLOSE, dt, SETTLED_SHARE),
        stepSpring(sway, 0, SWING, dt, SETTLED_PX),
        stepSpring(lift, isLanding ? 0 : 1, LAND, dt, { x: 0.01, v: 0.1 }),
      ].some(Boolean)
      if (isOpen) {
        const way = Math.min(width.x, height.x)
        content = arriving ? 1 : ramp(0.35, 0.9, way)
        if (arrival > 0 || way > ITEMS_AT) arrival += dt
        glass = Math.min(1, glass + dt / CHANGE_OVER_S)
      } else {
        content = Math.max(0, content - dt / CONTENT_OUT_S)
        glass = Math.min(glass, ramp(HOME, CHANGE_BACK, Math.max(width.x, height.x)))
        if (content === 0) arrival = 0
      }
      return isMoving || isOut !== isOpen || !isLanding || (arriving && isOpen && arrival < arrived)
    },
    isHome,
    glass: () => glass,
    content: () => ({
      opacity: content,
      blur: arriving ? 0 : CONTENT_BLUR_PX * (1 - ramp(0.35, 1, Math.min(width.x, height.x))),
      ride: arriving ? 'slide' : 'scale',
    }),
    ...(arriving && {
      item(index: number) {
        arrived = Math.max(arrived, index * ITEM_GAP_S + ITEM_FADE_S)
        return ramp(0, ITEM_FADE_S, arrival - index * ITEM_GAP_S)
      },
    }),
    shape: (trigger, panel) => ({
      x: between(trigger.x, panel.x, width.x),
      y:
        between(trigger.y, panel.y, height.x) +
        sway.x * (1 - Math.min(height.x, 1)) -
        LIFT_PX * lift.x * height.x,
      hx: Math.max(between(trigger.hx, panel.hx, width.x), 1),
      hy: Math.max(between(trigger.hy, panel.hy, height.x), 1),
      radius: between(trigger.radius, panel.radius, Math.min(Math.max(height.x, 0), 1)),
    }),
  }
}
