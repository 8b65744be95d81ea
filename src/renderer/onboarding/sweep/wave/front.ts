import { clamp } from '../../../../shared/util/clamp.ts'
import { frontEasing, RIM_EASING, smooth } from './easing.ts'
import { duration, type WaveStyle } from './style.ts'

/** The part inside the front in which the wave still covers the old page. */
export const COVER_ZONE = 60
const ARC_SQUASH = 1.4
/** How long the pull of the gathering takes to let go. */
const RELEASE_S = 0.22
const GATHERED_GLOW = 0.5
/** How far the front runs on after it has crossed the page. */
const OVERSHOOT = 100
const SETTLE_START = 0.2
const SETTLE_END = 0.55

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** The wave at one moment. Its origin is at the top left of the area; lengths are points, times seconds. */
export interface WaveFront {
  /** The middle of the source. */
  ox: number
  oy: number
  /** A quarter turn for an arc that runs sideways. */
  tilt: number
  /** Half the length of the straight part of the front's outline. */
  spine: number
  radius: number
  moved: number
  /** How much the outline is narrowed across its travel. */
  squash: number
  time: number
  energy: number
  swell: number
  width: number
  height: number
  gravity: number
  glow: number
  /** How far the rim and the hairline have cleared. */
  clearRadius: number
  hairClearRadius: number
  rim: number
  sparkle: number
  /** The time since the launch. */
  flying: number
  launched: boolean
  /** The front has passed every corner of the area. */
  hasCleared: boolean
  ring: boolean
  sideways: boolean
  /** Half the thickness of a ring's source. */
  hold: number
}

export const newFront = (): WaveFront => ({
  ox: 0,
  oy: 0,
  tilt: 0,
  spine: 0,
  radius: 0,
  moved: 0,
  squash: 1,
  time: 0,
  energy: 0,
  swell: 0,
  width: 0,
  height: 0,
  gravity: 0,
  glow: 0,
  clearRadius: 0,
  hairClearRadius: 0,
  rim: 0,
  sparkle: 0,
  flying: 0,
  launched: false,
  hasCleared: false,
  ring: false,
  sideways: false,
  hold: 0,
})

/** Writes the wave into `out`, at a progress from 0 to 1 of its duration. */
export function waveFront(
  progress: number,
  source: Box,
  width: number,
  height: number,
  style: WaveStyle,
  out: WaveFront,
): void {
  const total = duration(style)
  const time = clamp(progress, 0, 1) * total
  const sinceLaunch = time - style.anticipation
  const gathered = smooth(0, Math.max(style.anticipation, 0.001), time)
  const x = clamp(sinceLaunch / style.travel, 0, 1)
  const moved = frontEasing(style)(x)
  const ring = style.type === 'center'
  const sideways = style.type === 'horizontal'
  const fullSquash = ring ? 1 : ARC_SQUASH

  const ox = source.x + source.w / 2
  const oy = source.y + source.h / 2
  const startRadius = Math.min(source.w, source.h) / 2
  const startSpine = ring ? 0 : Math.max((sideways ? source.h : source.w) / 2 - startRadius, 0)
  // The distance of the farthest corner, measured as the front grows.
  const farX = Math.max(ox, width - ox)
  const farY = Math.max(oy, height - oy)
  const reach = sideways ? Math.hypot(farY * fullSquash, farX) : Math.hypot(farX * fullSquash, farY)
  const crossed = reach + (style.swell + COVER_ZONE) * fullSquash
  const launchRadius = startRadius + Math.max(style.launchGap, 0)
  const settling = 1 - smooth(SETTLE_START, SETTLE_END, x)
  const gatheredGlow = Math.min(GATHERED_GLOW * Math.max(style.gatherGlow, 0), 1)

  const clearStart = startRadius - style.rimSoftness
  const clearEnd = reach + (style.rimSoftness + style.swell) * fullSquash
  const cleared = (since: number, fade: number) =>
    clearStart + (clearEnd - clearStart) * RIM_EASING(since / Math.max(fade, 0.01))

  out.ox = ox
  out.oy = oy
  out.tilt = sideways ? Math.PI / 2 : 0
  out.spine = startSpine * (1 - smooth(0, 0.45, moved))
  out.radius =
    sinceLaunch < 0
      ? launchRadius + style.inhale * (1 - gathered)
      : launchRadius + (crossed + OVERSHOOT - launchRadius) * moved
  out.moved = moved
  out.squash = 1 + (fullSquash - 1) * smooth(0, 0.5, moved)
  out.time = time
  out.energy = smooth(0, 0.05, x) * settling
  out.swell = style.swell * smooth(0, 0.3, moved)
  out.width = width
  out.height = height
  out.gravity = style.pull * gathered * (1 - smooth(0, RELEASE_S, sinceLaunch))
  out.glow =
    sinceLaunch < 0
      ? gatheredGlow * gathered
      : (gatheredGlow + (1 - gatheredGlow) * smooth(0, 0.07, x)) * settling
  out.clearRadius = cleared(sinceLaunch - style.linger, style.rimFade)
  out.hairClearRadius = cleared(sinceLaunch - style.linger - style.hairlineLinger, style.hairlineFade)
  out.rim = style.rimStrength * smooth(0, 0.1, x) * (1 - smooth(0.9, 1, time / total))
  out.sparkle = smooth(0, 0.35 * Math.max(style.anticipation, 0.001), time)
  out.flying = Math.max(sinceLaunch, 0)
  out.launched = sinceLaunch > 0
  out.hasCleared = out.radius > crossed
  out.ring = ring
  out.sideways = sideways
  out.hold = ring ? startRadius : 0
}

/** Calls `add` with the points of the front's outline at a radius. */
export function outline(front: WaveFront, radius: number, add: (x: number, y: number) => void): void {
  const { ox, oy, spine, squash, tilt } = front
  const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)]
  for (let i = 0; i <= 56; i += 1) {
    const angle = (i / 56) * 2 * Math.PI
    const across = Math.cos(angle)
    const x = ((across >= 0 ? 1 : -1) * spine + radius * across) / squash
    const y = radius * Math.sin(angle)
    add(ox + cos * x - sin * y, oy + sin * x + cos * y)
  }
}
