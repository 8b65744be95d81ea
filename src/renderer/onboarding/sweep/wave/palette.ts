/*
 * Builds the seven wave colours and the two tints ahead of and behind the front, either from given
 * colours or by sampling the cosine palette.
 */
import { clamp } from '../../../../shared/util/clamp.ts'
import type { CosinePalette } from '../settings.ts'
import type { Rgb, WavePalette } from './style.ts'

const WHITE: Rgb = [255, 255, 255]
const BLACK: Rgb = [0, 0, 0]

const mix = (from: Rgb, to: Rgb, share: number): Rgb => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
]

/** The colours of a wave: from four colours, or fewer that repeat, else from the cosine palette. */
export function paletteOf(colors: readonly Rgb[], { a, b, c, d }: CosinePalette): WavePalette {
  if (colors.length > 0) {
    // The index wraps around, so two colours A and B become A, B, A, B.
    const [deep, vivid, light, pale] = [0, 1, 2, 3].map((i) => colors[i % colors.length]!) as [
      Rgb,
      Rgb,
      Rgb,
      Rgb,
    ]
    return {
      colors: [vivid, light, deep, pale, vivid, mix(light, pale, 0.5), mix(vivid, deep, 0.5)],
      ahead: pale,
      behind: deep,
    }
  }
  const at = (t: number): Rgb => {
    // The sum can leave the range: 0.3868 - 0.3987 is below 0 and is clamped to 0.
    const channel = (i: 0 | 1 | 2) =>
      clamp(a[i] + b[i] * Math.cos(2 * Math.PI * (c[i] * t + d[i])), 0, 1) * 255
    return [channel(0), channel(1), channel(2)]
  }
  return {
    colors: [0, 1, 2, 3, 4, 5, 6].map((i) => at(i / 7)),
    ahead: mix(at(0.2), WHITE, 0.45),
    behind: mix(at(0.7), BLACK, 0.3),
  }
}
