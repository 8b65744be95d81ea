/*
 * Turns a request to move the pointer into timed samples with a position and a heading, and reads
 * places back out of them. `planMove` lets a style make the raw move in milliseconds, stretches it
 * if another duration is asked for, and passes it to `finish`, which adds the headings and
 * converts to seconds. `sampleAt` then interpolates in that finished list for a given time.
 */
import { distance, type Frame, type Point, validFrame } from '../../../shared/desktop/frame.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { positionIn, straightPath } from './path.ts'
import { minimumJerk } from './profiles.ts'
import { Rng } from './rng.ts'
import { DT_MS, fittsMs, glide, type RawMove, STYLES } from './styles.ts'

const DEFAULT_TARGET_PT = 24
const DEFAULT_FIXED_MS = 400
const REDUCED_MOTION_MS = 120
const ARRIVAL_TOLERANCE_PT = 2
/** The direction in which the upright pointer's tip points. */
const TIP_ANGLE = -0.75 * Math.PI
const TURN_RATE = 22
/**
 * At 120 samples a second this is at most 0.3 seconds of turning on the spot.
 */
const SETTLE_SAMPLES_MAX = 36

export interface MoveRequest {
  from: Point
  to: Point
  style?: keyof typeof STYLES
  target?: Frame
  seed?: string
  /** "native" keeps the style's own duration. */
  timing?: 'native' | 'fixed' | 'fitts'
  fixedMs?: number
  reducedMotion?: boolean
  endHeading?: number
  fromHeading?: number
}

/** `t` is in seconds, `heading` in radians. */
type Sample = Point & { t: number; heading: number }

export interface Trajectory {
  samples: Sample[]
  /** When the pointer first reaches the end point. */
  arrivalT: number
  snapT: number | null
}

const wrapAngle = (angle: number) => Math.atan2(Math.sin(angle), Math.cos(angle))
/**
 * The share of the remaining turn that is made in a time, about 17% in 1/120 second. Being
 * exponential, it gives the same result however the time is divided into steps.
 */
const turnShare = (seconds: number) => 1 - Math.exp(-TURN_RATE * seconds)

function retimed({ samples, snapMs }: RawMove, durationMs: number): RawMove {
  // A move over no distance can end at 0, and the 1 avoids a division by zero.
  const factor = durationMs / (samples.at(-1)!.t || 1)
  return {
    samples: samples.map((sample) => ({ ...sample, t: sample.t * factor })),
    snapMs: snapMs && snapMs * factor,
  }
}

/** Adds the heading, which leans into the direction of travel and settles at the end. */
function finish({ samples: raw, snapMs }: RawMove, request: MoveRequest, leans: boolean): Trajectory {
  const { to, endHeading = Math.PI / 4, fromHeading = endHeading } = request
  const at = (index: number) => raw[clamp(index, 0, raw.length - 1)]!
  // The rotation is counted from the end heading, so 0 means settled.
  let rotation = wrapAngle(fromHeading - endHeading)
  const samples = raw.map(({ t, x, y }, i): Sample => {
    // Looking two samples to each side smooths the direction. At the ends the index is held inside
    // the list.
    const [before, after] = [at(i - 2), at(i + 2)]
    const speed = (1000 * distance(before, after)) / Math.max(after.t - before.t, 1)
    const direction = Math.atan2(after.y - before.y, after.x - before.x)
    // The lean fades in between 40 and 300 points a second: at 170 it is (170 - 40) / 260 = half.
    // A slow pointer would otherwise swing about with small changes of direction.
    const wanted = leans ? wrapAngle(direction - TIP_ANGLE) * clamp((speed - 40) / 260, 0, 1) : 0
    rotation += wrapAngle(wanted - rotation) * turnShare((t - at(i - 1).t) / 1000)
    return { t: t / 1000, x, y, heading: endHeading + rotation }
  })
  // The pointer has arrived but may still be turned, so samples at the same place let it turn
  // back. They make the trajectory longer than the move.
  for (let added = 0; added < SETTLE_SAMPLES_MAX && Math.abs(rotation) >= 0.002; added++) {
    const last = samples.at(-1)!
    rotation -= rotation * turnShare(DT_MS / 1000)
    samples.push({ ...last, t: last.t + DT_MS / 1000, heading: endHeading + rotation })
  }
  const last = samples.at(-1)!
  last.heading = endHeading
  // An overshooting move counts as arrived on its first pass, not when it comes back.
  const arrival = samples.find((sample) => distance(sample, to) <= ARRIVAL_TOLERANCE_PT) ?? last
  return { samples, arrivalT: arrival.t, snapT: snapMs && snapMs / 1000 }
}

export function planMove(request: MoveRequest): Trajectory {
  const { from, to, style = 'signature_arc', seed = 'jarn', timing = 'native', fixedMs = 0 } = request
  const size = DEFAULT_TARGET_PT
  const target = validFrame(request.target) ?? { x: to.x - size / 2, y: to.y - size / 2, w: size, h: size }
  const context = { from: { x: from.x, y: from.y }, aim: { x: to.x, y: to.y }, target }
  // Reduced motion comes before style and timing, and takes a short straight line without a lean.
  if (request.reducedMotion)
    return finish(glide(context, straightPath(from, to), minimumJerk, REDUCED_MOTION_MS), request, false)

  const move = STYLES[style](context, new Rng(seed))
  const durationMs = timing === 'fixed' ? (fixedMs > 0 ? fixedMs : DEFAULT_FIXED_MS) : fittsMs(context)
  return finish(timing === 'native' ? move : retimed(move, durationMs), request, style !== 'magnetic')
}

export function sampleAt({ samples }: Trajectory, t: number): Sample {
  // A position of 3.25 means a quarter of the way from sample 3 to sample 4. On a whole number
  // both are the same sample.
  const position = positionIn(samples.length, (i) => samples[i]!.t, t)
  const [before, after] = [samples[Math.floor(position)]!, samples[Math.ceil(position)]!]
  const share = position % 1
  return {
    t,
    x: before.x + (after.x - before.x) * share,
    y: before.y + (after.y - before.y) * share,
    heading: before.heading + wrapAngle(after.heading - before.heading) * share,
  }
}
