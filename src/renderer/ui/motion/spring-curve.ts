import { clamp } from '../../../shared/util/clamp.ts'
import { bouncing, type SpringTune, springAfter } from './spring.ts'

/** A spring looks settled a little before it has swung once. */
const PERIOD_SHARE = 1.2

/** The way of a spring from 0 to 1 as a CSS easing. */
function easingOf(tune: SpringTune, seconds: number, steps: number, digits: number): string {
  const points = Array.from({ length: steps }, (_, i) =>
    Number((1 - springAfter((seconds * i) / steps, 1, 0, tune).x).toFixed(digits)),
  )
  return `linear(${[...points, 1].join(', ')})`
}

/** A spring as the duration and easing of an animation. `visualDuration` is the time in seconds until it looks settled. */
export function springCurve({ bounce, visualDuration }: { bounce: number; visualDuration: number }) {
  const tune = bouncing(visualDuration * PERIOD_SHARE, clamp(bounce, 0, 0.95))
  const { omega, zeta } = tune
  const damped = omega * Math.sqrt(Math.max(1e-6, 1 - zeta * zeta))
  // Until the envelope of the motion is a thousandth.
  const seconds = Math.log(1000 * Math.hypot(1, (zeta * omega) / damped)) / (zeta * omega)
  return { ms: Math.round(seconds * 1000), easing: easingOf(tune, seconds, 48, 4) }
}

interface MassOnSpring {
  mass: number
  stiffness: number
  damping: number
}

/** A physical spring as the time, in seconds, and the easing of a CSS transition. */
export function springEasing({ mass, stiffness, damping }: MassOnSpring): { time: number; easing: string } {
  const [k, m] = [Math.max(stiffness, 1), Math.max(mass, 0.05)]
  const omega = Math.sqrt(k / m)
  const zeta = clamp(damping / (2 * Math.sqrt(k * m)), 0.05, 1)
  const time = clamp(Math.log(500) / (omega * zeta), 0.15, 3)
  return { time, easing: easingOf({ omega, zeta }, time, 24, 3) }
}
