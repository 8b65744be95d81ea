import { type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Glow, LensModel } from './lens.ts'

/** Spring rates in radians per second. */
const RISE = 26
const FADE = 7
const SPREAD = 9
/** How long a light stays that nobody holds. */
const HOLD_S = 0.12
/** Below this a light can't be seen. */
const DARK = 0.004
const BRIGHTEST = 1.6
const AMOUNT = 0.3

interface Press {
  /** Keeps the light until `release`. */
  isHeld?: boolean
  /** The height of what was pressed. By default that of the glass. */
  height?: number | undefined
}

export interface PressLight {
  /** Lights the glass at a point, measured from the middle of the host. */
  start(point: { x: number; y: number }, press?: Press): void
  /** Moves the light along with the pointer that holds it. */
  moveTo(point: { x: number; y: number }): void
  release(): void
  isLit(): boolean
  /** Returns whether the light still changes. */
  step(dt: number, still: boolean): boolean
  /** The light in a lens, or nothing while it is dark. */
  glow(lens: LensModel): Glow | undefined
}

/** The light that blooms inside a piece of glass where it is pressed. Presses in a row make it brighter. */
export function createPressLight(): PressLight {
  const brightness: SpringState = { x: 0, v: 0 }
  const spread: SpringState = { x: 0, v: 0 }
  let at = { x: 0, y: 0 }
  let level = 0
  let hold = 0
  let press: Press = {}
  let hasMoved = false

  return {
    start(point, next = {}) {
      // A light that can still be seen keeps its width.
      if (brightness.x < 0.08) Object.assign(spread, { x: 0, v: 0 })
      at = point
      level = Math.min(Math.max(brightness.x, 0) + 1, BRIGHTEST)
      hold = HOLD_S
      press = next
    },
    moveTo(point) {
      at = point
      hasMoved = true
    },
    release() {
      press.isHeld = false
    },
    isLit: () => hold > 0 || brightness.x > DARK,
    step(dt, still) {
      if (still) {
        const wasLit = brightness.x > 0
        for (const spring of [brightness, spread]) Object.assign(spring, { x: 0, v: 0 })
        hold = 0
        return wasLit
      }
      const isLit = press.isHeld || hold > 0
      hold = Math.max(0, hold - dt)
      const isChanging = stepSpring(
        brightness,
        isLit ? level : 0,
        { omega: isLit ? RISE : FADE, zeta: 1 },
        dt,
      )
      const isSpreading = stepSpring(
        spread,
        isLit || brightness.x > DARK ? 1 : 0,
        { omega: SPREAD, zeta: 1 },
        dt,
      )
      const isMoving = hasMoved
      hasMoved = false
      return isMoving || hold > 0 || isChanging || (isSpreading && brightness.x > DARK)
    },
    glow({ body }) {
      if (brightness.x <= DARK) return
      const height = press.height ?? 2 * Math.min(body.hx, body.hy)
      const far = Math.min(Math.max(spread.x, 0), 1)
      return {
        x: body.x + at.x,
        y: body.y + at.y,
        radius: height * (0.7 + 1.3 * far),
        amount: AMOUNT * brightness.x,
      }
    },
  }
}
