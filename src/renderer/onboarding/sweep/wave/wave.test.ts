/*
 * Checks the numbers behind the wave without drawing anything. `frontAt` turns seconds into a
 * share of the style's duration, which is what `waveFront` takes, and has it fill a fresh front.
 * The front tests read that result directly, and the particle test passes it on to `particleAt`.
 * The remaining tests check the palette and the easing curves on their own.
 */
import { expect, it } from 'vitest'
import { SWEEP } from '../settings.ts'
import { bezierEase, frontEasing } from './easing.ts'
import { type Box, newFront, outline, waveFront } from './front.ts'
import { oklab } from './oklab.ts'
import { paletteOf } from './palette.ts'
import { makeParticles, particleAt } from './particles.ts'
import { defaultStyle, duration, type WaveStyle } from './style.ts'

const SOURCE: Box = { x: 270, y: 482, w: 220, h: 36 }
const WIDTH = 760
const HEIGHT = 500

function frontAt(seconds: number, style: WaveStyle, source = SOURCE) {
  const front = newFront()
  waveFront(seconds / duration(style), source, WIDTH, HEIGHT, style, front)
  return front
}

it('grows from the outline of its source until it has passed every corner', () => {
  const style = defaultStyle('vertical')
  expect(duration(style)).toBeCloseTo(3.62)
  expect(duration(defaultStyle('center'))).toBeCloseTo(4.18)

  const launch = frontAt(style.anticipation, style)
  // The origin is the centre of the source: 270 + 220 / 2 = 380 and 482 + 36 / 2 = 500, which is
  // the bottom edge of the area. The radius is half the height, 18, and the spine is the rest of
  // the half width, 110 - 18 = 92. So the outline reaches 380 + 92 + 18 = 490.
  expect(launch).toMatchObject({ ox: 380, oy: 500, radius: 18, spine: 92, squash: 1, launched: false })
  const points: [number, number][] = []
  outline(launch, launch.radius, (x, y) => points.push([x, y]))
  expect(Math.max(...points.map(([x]) => x))).toBeCloseTo(490)
  expect(Math.min(...points.map(([, y]) => y))).toBeCloseTo(482)

  expect(frontAt(1.2, style).hasCleared).toBe(false)
  const end = frontAt(style.anticipation + style.travel, style)
  expect(end).toMatchObject({ hasCleared: true, spine: 0, squash: 1.4 })
  // The farthest corner, the swell, the zone that covers the old page, and the overshoot.
  expect(end.radius).toBeCloseTo(Math.hypot(380 * 1.4, 500) + (22 + 60) * 1.4 + 100)
})

it('draws the particles in before the launch, and lets them fly out after it', () => {
  const style = defaultStyle('horizontal')
  // Centred on the left edge, so that its right side lies at x = 18.
  const source = { x: -18, y: 140, w: 36, h: 220 }
  const place = { x: 0, y: 0, a: 0 }
  // A fractional count must still give whole particles, here 64.
  const particles = makeParticles({ ...style, particleCount: 63.5 })
  expect(particles).toHaveLength(64)
  const placesAt = (seconds: number) => {
    const front = frontAt(seconds, style, source)
    return particles.map((particle) => {
      particleAt(particle, front, source, style, place)
      // `particleAt` writes into the one shared `place`, so without a copy all entries would show
      // the last particle.
      return { ...place }
    })
  }
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
  const gathering = placesAt(0.3)
  expect(gathering.some(({ a }) => a > 0.1)).toBe(true)
  expect(Math.min(...gathering.map(({ x }) => x))).toBeGreaterThan(18)
  expect(placesAt(0.5).every(({ a }) => a === 0)).toBe(true)
  // The average is compared, since single particles need not all move to the right.
  expect(mean(placesAt(1.5).map(({ x }) => x))).toBeGreaterThan(mean(placesAt(0.8).map(({ x }) => x)))
  expect(placesAt(0.5 + style.particleLife).every(({ a }) => a === 0)).toBe(true)
})

it('takes its colours from the sweep', () => {
  const { colors, ahead, behind } = paletteOf([], SWEEP.palette)
  const rounded = (color: readonly number[]) => color.map((channel) => Math.round(channel * 10) / 10)
  expect(rounded(colors[0]!)).toEqual([5.8, 182.9, 233.3])
  expect(rounded(colors[6]!)).toEqual([164.4, 62.2, 238.7])
  expect(rounded(ahead)).toEqual([114.8, 205.6, 250.5])
  expect(rounded(behind)).toEqual([83.8, 54.2, 173.9])
  // With two colours, the first is used behind the front and the last ahead of it. Entry 5 is
  // their midpoint, (0 + 200) / 2 = 100 and (0 + 100) / 2 = 50.
  const two = paletteOf(
    [
      [0, 0, 0],
      [200, 100, 0],
    ],
    SWEEP.palette,
  )
  expect(two.behind).toEqual([0, 0, 0])
  expect(two.ahead).toEqual([200, 100, 0])
  expect(two.colors[5]).toEqual([100, 50, 0])
  expect(oklab([255, 255, 255]).map((value) => Math.round(value * 1000) / 1000)).toEqual([1, 0, 0])
})

it('eases like a CSS curve', () => {
  const ease = bezierEase(0.42, 0, 0.58, 1)
  // Times outside 0 to 1 are held at the ends.
  expect([ease(-1), ease(0), ease(1), ease(2)]).toEqual([0, 0, 1, 1])
  expect(ease(0.5)).toBeCloseTo(0.5)
  expect(ease(0.25)).toBeCloseTo(0.129, 3)
})

it('lets a style change the easing of the front', () => {
  // An `easeX2` of 1.5 lies outside the range that CSS allows for x, and must act like 1.
  const style: WaveStyle = { ...defaultStyle('vertical'), easeX1: 0.42, easeY1: 0, easeX2: 1.5 }
  expect(frontEasing(style)(0.3)).toBeCloseTo(bezierEase(0.42, 0, 1, 1)(0.3))
  const seconds = style.anticipation + 0.3 * style.travel
  expect(frontAt(seconds, style).moved).toBeLessThan(frontAt(seconds, defaultStyle('vertical')).moved)
})
