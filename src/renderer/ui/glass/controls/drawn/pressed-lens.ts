import { clamp } from '../../../../../shared/util/clamp.ts'
import type { Optics, Shape } from '../../engine/lens.ts'

interface Size {
  w: number
  h: number
}

const blend = (from: number, to: number, share: number) => from + (to - from) * share

/**
 * A thumb that is white at rest and clear glass while it is pressed. `press` is 0 at rest and 1 when pressed; the size
 * also follows a spring that swings beyond these.
 */
export function pressedLens(
  press: number,
  rest: Size,
  pressed: Size,
): { shape: Omit<Shape, 'x' | 'y'>; optics: Optics } {
  const swing = clamp(press, -0.12, 1.15)
  const clear = clamp(press, 0, 1)
  const hx = blend(rest.w, pressed.w, swing) / 2
  const hy = blend(rest.h, pressed.h, swing) / 2
  return {
    shape: { hx, hy, radius: Math.min(hx, hy) },
    optics: {
      rim: Math.max(blend(rest.h * 0.42, 9, clear), 2),
      refract: 12 * clear,
      dispersion: 0.12 * clear,
      gather: 0.12 * clear,
      tint: [1, 1, 1],
      cover: blend(1, 0.08, clear),
      edge: [1, 1, 1],
      edgeAlpha: 0.9,
      shadowAlpha: blend(0.3, 0.24, clear),
      shadowBlur: blend(5, 9, clear),
      shadowOffset: blend(1, 3, clear),
    },
  }
}
