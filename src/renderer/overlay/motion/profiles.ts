import { positionIn } from './path.ts'

/** Maps the share of a move's time to the share of its path. */
export type Profile = (time: number) => number

const SPEED_STEPS = 600

/** The same polynomial as smootherstep. */
export const minimumJerk: Profile = (t) => t ** 3 * (10 - 15 * t + 6 * t ** 2)
export const cubicInOut: Profile = (t) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2)
export const sineInOut: Profile = (t) => (1 - Math.cos(Math.PI * t)) / 2

/** Passes the end by `over` at the time `peak`, and comes back. */
export const overshootProfile =
  (over: number, peak: number): Profile =>
  (t) =>
    t <= peak ? (1 + over) * minimumJerk(t / peak) : 1 + over * (1 - sineInOut((t - peak) / (1 - peak)))

/** Adds a damped wobble from the time `start` on. */
export const wobbleProfile =
  (base: Profile, amplitude: number, cycles: number, decay: number, start: number): Profile =>
  (t) => {
    if (t <= start) return base(t)
    const u = (t - start) / (1 - start)
    const envelope = minimumJerk(Math.min(u / 0.18, 1)) * Math.exp(-decay * u) * (1 - u) ** 2
    return (
      base(t) + (amplitude * envelope * Math.sin(2 * Math.PI * cycles * u)) / (Math.exp(-decay * 0.12) * 0.77)
    )
  }

/** Builds the profile from the relative speed at each share of the path. */
export function speedShaped(speedAt: (share: number) => number): Profile {
  const times = [0]
  for (let step = 1; step <= SPEED_STEPS; step++)
    times.push(times[step - 1]! + 1 / Math.max(speedAt((step - 0.5) / SPEED_STEPS), 0.001))
  return (t) => positionIn(times.length, (i) => times[i]!, t * times[SPEED_STEPS]!) / SPEED_STEPS
}
