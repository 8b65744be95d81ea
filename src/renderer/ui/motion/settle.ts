import { springAfter } from './spring.ts'

/** A spring over the milliseconds since its start: the pixels to its target, and its speed in pixels per millisecond. */
interface SpringSolver {
  position(t: number): number
  velocity(t: number): number
}

/** `response` is the time in seconds that the undamped spring would take for one swing. */
export function solveSpring(
  response: number,
  dampingRatio: number,
  displacement: number,
  velocity: number,
): SpringSolver {
  const tune = { omega: (2 * Math.PI) / (response * 1000), zeta: dampingRatio }
  return {
    position: (t) => springAfter(t, displacement, velocity, tune).x,
    velocity: (t) => springAfter(t, displacement, velocity, tune).v,
  }
}

/** How many milliseconds a spring takes to come to rest: to be closer and slower than the tolerances. */
export function settleTime(
  { position, velocity }: SpringSolver,
  { positionTolerance = 0.5, velocityTolerance = 0.02, step = 1, limit = 10_000 } = {},
): number {
  for (let t = 0; t < limit; t += step)
    if (Math.abs(position(t)) <= positionTolerance && Math.abs(velocity(t)) <= velocityTolerance) return t
  return limit
}

/** A spring as a CSS easing, so that the browser can run it without script. */
export function springLinearEasing(
  spring: SpringSolver,
  from: number,
  to: number,
  duration: number,
  step = 1000 / 120,
): string {
  const distance = to - from
  if (Math.abs(distance) < 1e-6) return 'linear'
  const stops: number[] = []
  for (let t = 0; t < duration; t += step)
    stops.push(Math.round((1 + spring.position(t) / distance) * 1e4) / 1e4)
  return `linear(${[...stops, 1].join(', ')})`
}
