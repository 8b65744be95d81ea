/** A moving value. `v` is its speed per second. */
export interface SpringState {
  x: number
  v: number
}

/** `omega` is the natural frequency in radians per second. Below a `zeta` of 1 the spring overshoots, above it creeps. */
export interface SpringTune {
  omega: number
  zeta: number
}

/** A spring that swings once in `period` seconds. `bounce` is 0 for none, and near 1 for much. */
export const bouncing = (period: number, bounce = 0): SpringTune => ({
  omega: (2 * Math.PI) / period,
  zeta: 1 - bounce,
})

/**
 * How a spring that starts with an `offset` from its target moves on, after `t` seconds. Any other unit of time works too,
 * as long as `speed` and `omega` use the same.
 */
export function springAfter(
  t: number,
  offset: number,
  speed: number,
  { omega, zeta }: SpringTune,
): SpringState {
  if (Math.abs(zeta - 1) < 1e-6) {
    const b = speed + omega * offset
    const fade = Math.exp(-omega * t)
    return { x: (offset + b * t) * fade, v: (speed - omega * b * t) * fade }
  }
  if (zeta > 1) {
    const root = Math.sqrt(zeta * zeta - 1)
    const [fast, slow] = [-omega * (zeta + root), -omega * (zeta - root)]
    const slowPart = ((speed - fast * offset) / (slow - fast)) * Math.exp(slow * t)
    const fastPart = ((slow * offset - speed) / (slow - fast)) * Math.exp(fast * t)
    return { x: slowPart + fastPart, v: slow * slowPart + fast * fastPart }
  }
  const damped = omega * Math.sqrt(1 - zeta * zeta)
  const b = (speed + zeta * omega * offset) / damped
  const fade = Math.exp(-zeta * omega * t)
  const [c, s] = [Math.cos(damped * t), Math.sin(damped * t)]
  const x = (offset * c + b * s) * fade
  return { x, v: fade * damped * (b * c - offset * s) - zeta * omega * x }
}

/** How near its target, and how slow, a spring has to be to count as settled. Both grow with a target above 1. */
const SETTLED: SpringState = { x: 0.0005, v: 0.005 }

/** Moves a spring by `dt` seconds. Returns whether it still moves; a settled one is put onto its target. */
export function stepSpring(
  state: SpringState,
  target: number,
  tune: SpringTune,
  dt: number,
  settled = SETTLED,
): boolean {
  const { x, v } = springAfter(dt, state.x - target, state.v, tune)
  const scale = Math.max(1, Math.abs(target))
  const isMoving = Math.abs(x) >= settled.x * scale || Math.abs(v) >= settled.v * scale
  state.x = isMoving ? target + x : target
  state.v = isMoving ? v : 0
  return isMoving
}
