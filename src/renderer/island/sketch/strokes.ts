import rough from 'roughjs'
import type { Drawable, Options } from 'roughjs/bin/core.js'
import { fnv1a } from '../../../shared/util/fnv1a.ts'

export type { Drawable, Options }
export type Point = [x: number, y: number]

export const INK = 'color-mix(in srgb, var(--ink) 86%, transparent)'
export const HOT = 'var(--show-1)'

const MIN_ARROW = 8
const HEAD_LENGTH = 11
const HEAD_ANGLE = 0.45

/** Holds no state: each shape's randomness comes from the seed in its options. */
export const pen = rough.generator()

/** Never 0, which the drawing library reads as "use random strokes". */
export const seedOf = (text: string): number => (fnv1a(text) % 2147483646) + 1

export const lineStyle = (seedText: string, hot: boolean, roughness: number): Options => ({
  seed: seedOf(seedText),
  roughness,
  stroke: hot ? HOT : INK,
  strokeWidth: hot ? 2.2 : 1.5,
})

export const moved = ([x, y]: Point, [dx, dy]: Point, distance: number): Point => [
  x + dx * distance,
  y + dy * distance,
]

export const middleOf = (a: Point, b: Point): Point => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]

/** The length, the unit direction and the normal that points down the page. */
export function directionOf(from: Point, to: Point) {
  const length = Math.hypot(to[0] - from[0], to[1] - from[1])
  const [ux, uy] = [(to[0] - from[0]) / length, (to[1] - from[1]) / length]
  const sign = Math.sign(ux) || Math.sign(-uy)
  return { length, along: [ux, uy] as Point, down: [-uy * sign, ux * sign] as Point }
}

function arrowHead(tip: Point, tail: Point, stroke: Options): Drawable {
  const back = Math.atan2(tail[1] - tip[1], tail[0] - tip[0])
  const barb = (angle: number) => moved(tip, [Math.cos(angle), Math.sin(angle)], HEAD_LENGTH)
  return pen.linearPath([barb(back - HEAD_ANGLE), tip, barb(back + HEAD_ANGLE)], stroke)
}

interface Arrow {
  from: Point
  to: Point
  /** The room left free at the start and at the end. */
  gaps: [number, number]
  stroke: Options
  both?: boolean
  /** How far the middle of the arrow lies above its ends. */
  rise?: number
}

/** The shapes of an arrow and the ends of its visible part; undefined when it does not fit. */
export function arrowDrawables({ from, to, gaps, stroke, both, rise }: Arrow) {
  const { length, along, down } = directionOf(from, to)
  if (!(length >= gaps[0] + gaps[1] + MIN_ARROW)) return undefined
  const [start, end] = [moved(from, along, gaps[0]), moved(to, along, -gaps[1])]
  const bow = moved(middleOf(start, end), down, rise ? -rise : Math.min(0.03 * length, 5))
  const [tail, head] = rise ? [bow, bow] : [start, end]
  const heads = [arrowHead(end, tail, stroke), ...(both ? [arrowHead(start, head, stroke)] : [])]
  return { start, end, shaft: pen.curve([start, bow, end], stroke), heads }
}
