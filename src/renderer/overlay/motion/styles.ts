/*
 * Defines the named ways in which the pointer can travel. Most styles choose a curve, a speed
 * profile and a duration, and leave it to `glide` to take samples from them; `magnetic` instead
 * simulates its speed step by step. Each returns samples in milliseconds without headings, which
 * the planner adds. Random numbers come only from the generator that is passed in, so a seed
 * repeats a move.
 */
import { distance, type Frame, type Point } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { cuaPath, type MotionPath } from './path.ts'
import {
  cubicInOut,
  minimumJerk,
  overshootProfile,
  type Profile,
  sineInOut,
  speedShaped,
  wobbleProfile,
} from './profiles.ts'
import type { Rng } from './rng.ts'

export const DT_MS = 1000 / 120

export interface MotionContext {
  from: Point
  aim: Point
  target: Frame
}

export interface RawMove {
  /** `t` is in milliseconds. */
  samples: (Point & { t: number })[]
  /** When a magnetic move entered its capture radius. */
  snapMs: number | null
}

type Style = (context: MotionContext, rng: Rng) => RawMove

/**
 * At least 1, because the styles divide by it.
 */
const lengthOf = ({ from, aim }: MotionContext) => Math.max(distance(from, aim), 1)
/**
 * A distance of 800 gives 180 + 13 * 28.3, about 548 ms.
 */
const distanceMs = (context: MotionContext) => clamp(180 + 13 * Math.sqrt(lengthOf(context)), 220, 720)

/** The time that a hand needs for the move, by Fitts's law. */
export const fittsMs = (context: MotionContext): number =>
  120 + 110 * Math.log2(1 + lengthOf(context) / Math.min(context.target.w, context.target.h))

/** Bows upward in both directions, as the stroke of a wrist does. */
const arc = ({ from, aim }: MotionContext, size: number, arcFlow = 0) =>
  cuaPath(from, aim, { arcSize: aim.x >= from.x ? -size : size, arcFlow })

export function glide(
  { from, aim }: MotionContext,
  path: MotionPath,
  profile: Profile,
  durationMs: number,
): RawMove {
  // Rounding up keeps the samples no further apart than `DT_MS`: 120 ms gives 15 steps of 8 ms.
  const steps = Math.ceil(durationMs / DT_MS)
  const between = Array.from({ length: steps - 1 }, (_, i) => {
    const share = (i + 1) / steps
    return { t: share * durationMs, ...path.atFraction(profile(share)) }
  })
  // The ends are the given points themselves, so that no rounding in the curve or profile can
  // shift them.
  return { samples: [{ t: 0, ...from }, ...between, { t: durationMs, ...aim }], snapMs: null }
}

/** Slows down towards the target, and is pulled in over the last stretch. */
const magnetic: Style = (context) => {
  const path = arc(context, 0.04)
  // A short path uses half its length, which leaves a stretch to speed up on.
  const radius = Math.min(40, path.length / 2)
  const dt = DT_MS / 1000
  const samples = [{ t: 0, ...context.from }]
  let [travelled, speed, t] = [0, 0, 0]
  let snapMs: number | null = null
  // The time limit ends the loop even if the path's end is not reached.
  while (travelled < path.length && t < 4000) {
    const left = path.length - travelled
    // The last term brakes towards 300 at the edge of the radius: 100 points before it, the limit
    // is 300 + 550 = 850.
    if (left > radius) speed = Math.min(1500, speed + 7000 * dt, 300 + 5.5 * (left - radius))
    else {
      snapMs ??= t
      // The pull grows as the distance shrinks. The 6 keeps it from growing without bound near the
      // target.
      speed += 26_000 * 0.45 * (radius / Math.max(left, 6)) * dt
    }
    travelled = Math.min(path.length, travelled + speed * dt)
    t += DT_MS
    samples.push({ t, ...path.atFraction(travelled / path.length) })
  }
  // The last sample is replaced by the exact aim. Over no distance the loop never runs, and the
  // snap time is 0.
  return { samples: samples.with(-1, { t, ...context.aim }), snapMs: snapMs ?? t }
}

/**
 * Only the ratios matter, since the duration is set separately. The pieces nearly meet, at 1.04
 * and 1, then at 0.35 and 0.37.
 */
function preciseSpeed(share: number): number {
  if (share < 0.4) return 0.04 + Math.sin((Math.PI * share) / 0.8)
  if (share < 0.85) return 1 - 0.65 * sineInOut((share - 0.4) / 0.45)
  return 0.02 + 0.35 * Math.sqrt((1 - share) / 0.15)
}

const preciseClick: Style = (context) =>
  glide(context, arc(context, 0.03), speedShaped(preciseSpeed), 1.2 * fittsMs(context))
const classic: Style = (context) => glide(context, arc(context, 0), minimumJerk, fittsMs(context))
const keynoteSwoop: Style = (context, rng) => {
  // A distance of 800 takes 350 + 280 = 630 ms.
  const durationMs = clamp(350 + 0.35 * distance(context.from, context.aim), 450, 1100)
  return glide(context, arc(context, rng.range(0.25, 0.35), 0.2), cubicInOut, durationMs)
}

export const STYLES = {
  signature_arc(context) {
    // Passes the end by about 8 points on a long move. Below some 444 points the 1.8% is smaller,
    // so 200 gives 3.6.
    const profile = overshootProfile(Math.min(0.018, 8 / lengthOf(context)), 0.82)
    return glide(context, arc(context, 0.16, 0.15), profile, 1.1 * distanceMs(context))
  },
  spring_settle(context) {
    // The base arrives at 68% of the time and is held there, while the wobble that began at 55%
    // dies out.
    const base: Profile = (t) => minimumJerk(Math.min(t / 0.68, 1))
    const profile = wobbleProfile(base, Math.min(0.05, 6 / lengthOf(context)), 1.3, 2.6, 0.55)
    return glide(context, arc(context, 0.12), profile, 1.35 * distanceMs(context))
  },
  comet_swoop: (context) =>
    glide(context, arc(context, 0.24, -0.5), (t) => 1 - (1 - sineInOut(t)) ** 2, 1.2 * distanceMs(context)),
  magnetic,
  keynote_swoop: keynoteSwoop,
  precise_click: preciseClick,
  classic,
  adaptive(context, rng) {
    // A small target comes first, whatever the distance.
    if (Math.min(context.target.w, context.target.h) < 16) return preciseClick(context, rng)
    return (lengthOf(context) > 700 ? keynoteSwoop : classic)(context, rng)
  },
} satisfies Record<string, Style>
