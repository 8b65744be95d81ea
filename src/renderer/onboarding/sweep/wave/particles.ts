/*
 * Works out where the dots around a wave are, and how opaque, at the moment that a `WaveFront`
 * describes. `makeParticles` fixes the traits of the dots once. `particleAt` then derives a place
 * from those traits and the front alone, without state between frames, so the same moment gives
 * the same picture. Before the launch dots hop towards the source, and after it they fly out with
 * the front.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import { smooth } from './easing.ts'
import type { Box, WaveFront } from './front.ts'
import type { WaveStyle } from './style.ts'

/** How far the particles fan out sideways, and how far those at the sides stay behind. */
const FAN = 0.22
/**
 * At the outermost column, 0.92, a particle stays behind by 0.3 * 0.92², about a quarter of its
 * way.
 */
const BOW = 0.3

/** What sets one particle apart from the others. It stays the same for the whole wave. */
export interface WaveParticle {
  index: number
  /** Its place along the source, from -0.92 to 0.92. */
  column: number
  heading: number
  /**
   * The share of the front's way that it covers, from 0.35 to 1.07, so the quickest can get ahead
   * of the front.
   */
  pace: number
  drift: number
  sway: number
  swayRate: number
  twinkleRate: number
  phase: number
  life: number
  size: number
  brightness: number
  /**
   * The length of one hop in seconds.
   */
  hop: number
  hopOffset: number
}

export interface ParticlePlace {
  x: number
  y: number
  a: number
}

/** Particles that are spread evenly, and alike in every wave. */
export function makeParticles(style: WaveStyle): WaveParticle[] {
  return Array.from({ length: Math.round(style.particleCount) }, (_, k) => {
    const index = k + 1
    // The fractional parts of the multiples of an irrational-like step spread evenly without a
    // random source. The index starts at 1, since 0 would give 0 for every trait.
    const share = (step: number) => (index * step) % 1
    return {
      index,
      column: (2 * share(0.7548776662) - 1) * 0.92,
      heading: 2 * Math.PI * share(0.7548776662),
      pace: 0.35 + 0.72 * Math.sqrt(share(0.8191725134)),
      drift: 15 + 50 * share(0.6710436067),
      sway: 3 + 11 * share(0.4142135624),
      swayRate: 2.5 + 3.5 * share(0.7320508076),
      twinkleRate: 8 + 12 * share(0.2360679775),
      phase: 2 * Math.PI * share(0.6180339887),
      life: style.particleLife * (0.4 + 0.6 * share(0.6457513111)),
      size: style.particleSize * (0.55 + 0.45 * share(0.5497004779) ** 2),
      brightness: 0.3 + 0.7 * share(0.6055512755),
      hop: 0.16 + 0.14 * share(0.1231056256),
      hopOffset: share(0.472135955),
    }
  })
}

/**
 * A repeatable value from 0 up to 1. A dot keeps its path during a hop because the inputs change
 * only with the next one.
 */
function noise(index: number, hop: number, salt: number): number {
  const value = Math.sin(12.9898 * index + 78.233 * hop + 37.719 * salt) * 43758.5453
  return value - Math.floor(value)
}

/** A dot that hops towards the source, again and again, until the launch. */
function gathering(
  particle: WaveParticle,
  front: WaveFront,
  source: Box,
  style: WaveStyle,
  glint: number,
  out: ParticlePlace,
): void {
  const { time, ring, sideways } = front
  // With a hop of 0.2 s and an offset of 0.5, a time of 0.35 s gives 2.25: hop 2, a quarter done.
  const hops = time / particle.hop + particle.hopOffset
  const hop = Math.floor(hops)
  const u = hops - hop
  const ending = 1 - smooth(0.75 * style.anticipation, style.anticipation, time)
  const hopping = smooth(0, 0.25, u) * (1 - smooth(0.55, 1, u))
  // It is 0 at both ends of a hop, which hides the jump to the next starting place.
  out.a = front.sparkle * hopping * ending * glint * style.gatherDots

  const r1 = noise(particle.index, hop, 1)
  const r2 = noise(particle.index, hop, 2)
  const middleX = source.x + source.w / 2
  const middleY = source.y + source.h / 2
  const flown = style.particleFlight * u * u
  const thin = Math.min(source.w, source.h) / 2
  // With a gap of 6 and a flight of 20, a dot starts at least 26 away and flies at most 20, so it
  // stops 6 short of the source.
  const least = style.particleGap + style.particleFlight + (ring ? thin : 0)
  const away = least + Math.max(style.particleReach - least, 0) * r2
  if (ring) {
    const angle = 2 * Math.PI * r1
    out.x = middleX + Math.cos(angle) * (away - flown)
    out.y = middleY + Math.sin(angle) * (away - flown)
    return
  }
  const half = (sideways ? source.h : source.w) / 2
  const face = (sideways ? source.w : source.h) / 2
  const across = (2 * r1 - 1) * (half + 24)
  // Aims at the straight part of the side, so dots that start beyond the ends fly inwards at a
  // slant.
  const landing = clamp(across, thin - half, half - thin)
  // The lower limit of 1 keeps the divisions below from dividing by zero.
  const length = Math.max(Math.hypot(landing - across, away), 1)
  const sidewards = across + ((landing - across) * flown) / length
  const out1 = face + away - (away * flown) / length
  out.x = sideways ? middleX + out1 : middleX + sidewards
  out.y = sideways ? middleY + sidewards : middleY - out1
}

/** A particle that flies out with the front. */
function flying(
  particle: WaveParticle,
  front: WaveFront,
  source: Box,
  style: WaveStyle,
  glint: number,
  out: ParticlePlace,
): void {
  const { flying, moved, radius, ox, oy, tilt } = front
  const spread = clamp(style.particleSpread, 0, 1)
  const start = Math.min(source.w, source.h) / 2
  // The sway grows over the first quarter of a second, so it starts from 0 at the launch.
  const swaying =
    particle.sway * Math.sin(particle.swayRate * flying + particle.phase) * Math.min(flying / 0.25, 1)
  out.a = (1 - smooth(0.55 * particle.life, particle.life, flying)) * glint
  if (front.ring) {
    const far = start + ((radius - start) * particle.pace + particle.drift * flying) * spread
    const [cos, sin] = [Math.cos(particle.heading), Math.sin(particle.heading)]
    out.x = ox + cos * far - sin * swaying
    out.y = oy + sin * far + cos * swaying
    return
  }
  const half = (front.sideways ? source.h : source.w) / 2
  const across = particle.column * half * (1 + FAN * moved * particle.pace * spread) + swaying
  const far =
    (start + (radius - start) * particle.pace * spread) * (1 - BOW * particle.column ** 2) +
    particle.drift * flying * spread
  const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)]
  out.x = ox + cos * across + sin * far
  out.y = oy + sin * across - cos * far
}

/** Writes the place and the opacity of a particle at the front's moment into `out`. */
export function particleAt(
  particle: WaveParticle,
  front: WaveFront,
  source: Box,
  style: WaveStyle,
  out: ParticlePlace,
): void {
  const twinkle = 0.5 + 0.5 * Math.sin(front.time * particle.twinkleRate + particle.phase)
  const glint = particle.brightness * (0.7 + 0.3 * twinkle)
  // Both functions write all of `out`, so the caller can reuse one object.
  const place = front.launched ? flying : gathering
  place(particle, front, source, style, glint, out)
}
