import { ramp } from '../../motion/ramp.ts'
import { type SpringState, stepSpring } from '../../motion/spring.ts'
import type { Glow, LensModel } from './lens.ts'

/** Speeds are spring rates in radians per second. Distances are measured in heights of what was pressed. */
interface Tuning {
  /** The brightness that a choice adds. A button adds 1. */
  select: number
  /** The most that several presses add up to. */
  stack: number
  /** How long a light stays that nobody holds, in seconds. */
  hold: number
  rise: number
  fade: number
  spread: number
  /** The radius at the start, and how much it grows. */
  reach: number
  growth: number
  amount: number
  halo: number
}

const GLOW: Tuning = {
  select: 0.8,
  stack: 1.6,
  hold: 0.12,
  rise: 26,
  fade: 7,
  spread: 9,
  reach: 0.7,
  growth: 1.3,
  amount: 0.3,
  halo: 0.3,
}
/** For a button that is hardly wider than high, which a wide light would fill at once. */
const GLOW_SMALL: Tuning = { ...GLOW, stack: 1.4, reach: 0.5, growth: 0.7, amount: 0.26 }
const BRIEF = { hold: 0.04, fade: 12, amount: 0.22 }
/** A button counts as small up to the first of these ratios of its width and height, and as wide from the second. */
const SMALL_UNTIL = [2, 2.4] as const

function tuningFor(small: number, isBrief: boolean): Tuning {
  const mixed = { ...GLOW }
  for (const name of Object.keys(GLOW) as (keyof Tuning)[])
    mixed[name] += (GLOW_SMALL[name] - GLOW[name]) * small
  return isBrief ? { ...mixed, ...BRIEF } : mixed
}

/** Below this a light can't be seen. */
const DARK = 0.004

export interface Press {
  /** Keeps the light until `release`. */
  isHeld?: boolean
  /** The size of what was pressed. By default that of the glass. */
  size?: { width: number; height: number } | undefined
  /** It is one of several choices in a larger piece of glass. */
  isChoice?: boolean
  /** Also lights the surroundings of the glass. */
  halo?: boolean
  /** Fades sooner, for a light that only marks an arrival. */
  brief?: boolean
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

/** Whether a button is small, from 0 to 1. */
const smallnessOf = ({ width, height }: { width: number; height: number }) =>
  1 - ramp(...SMALL_UNTIL, width / Math.max(height, 1))

/** The light that blooms inside a piece of glass where it is pressed. Presses in a row make it brighter. */
export function createPressLight(): PressLight {
  const brightness: SpringState = { x: 0, v: 0 }
  const spread: SpringState = { x: 0, v: 0 }
  let at = { x: 0, y: 0 }
  let level = 0
  let hold = 0
  let press: Press = {}
  let tuning = GLOW
  let hasMoved = false

  return {
    start(point, next = {}) {
      // A light that can still be seen keeps its width.
      if (brightness.x < 0.08) Object.assign(spread, { x: 0, v: 0 })
      at = point
      press = next
      tuning = tuningFor(next.isChoice || !next.size ? 0 : smallnessOf(next.size), next.brief ?? false)
      level = Math.min(Math.max(brightness.x, 0) + (next.isChoice ? tuning.select : 1), tuning.stack)
      hold = tuning.hold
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
        { omega: isLit ? tuning.rise : tuning.fade, zeta: 1 },
        dt,
      )
      const isSpreading = stepSpring(
        spread,
        isLit || brightness.x > DARK ? 1 : 0,
        { omega: tuning.spread, zeta: 1 },
        dt,
      )
      const isMoving = hasMoved
      hasMoved = false
      return isMoving || hold > 0 || isChanging || (isSpreading && brightness.x > DARK)
    },
    glow({ body, glow: own, carry }) {
      if (own) return own
      if (brightness.x <= DARK) return
      const height = press.size?.height ?? 2 * Math.min(body.hx, body.hy)
      const far = Math.min(Math.max(spread.x, 0), 1)
      const glow = {
        x: body.x + at.x,
        y: body.y + at.y,
        radius: height * (tuning.reach + tuning.growth * far),
        amount: tuning.amount * brightness.x,
        halo: press.halo ? tuning.halo * brightness.x : 0,
      }
      return carry?.(glow) ?? glow
    },
  }
}
