import { springAfter } from './spring.ts'

const POSITION_TOLERANCE = 0.5
const VELOCITY_TOLERANCE = 0.02
const LONGEST_SETTLE_MS = 10_000
const EASING_STEP_MS = 1000 / 120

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

/** How many milliseconds a spring takes to come to rest. */
export function settleTime({ position, velocity }: SpringSolver): number {
  const rests = (t: number) =>
    Math.abs(position(t)) <= POSITION_TOLERANCE && Math.abs(velocity(t)) <= VELOCITY_TOLERANCE
  let t = 0
  while (t < LONGEST_SETTLE_MS && !rests(t)) t += 1
  return t
}

/** A spring as a CSS easing, so that the browser can run it without script. */
export function springLinearEasing(spring: SpringSolver, from: number, to: number, duration: number): string {
  const distance = to - from
  if (Math.abs(distance) < 1e-6) return 'linear'
  const stops: number[] = []
  for (let t = 0; t < duration; t += EASING_STEP_MS)
    stops.push(Math.round((1 + spring.position(t) / distance) * 1e4) / 1e4)
  return `linear(${[...stops, 1].join(', ')})`
}
