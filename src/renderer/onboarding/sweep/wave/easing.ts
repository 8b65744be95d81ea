import { clamp } from '../../../../shared/util/clamp.ts'

/** 0 before `from`, 1 after `to`, and smooth between them. */
export function smooth(from: number, to: number, value: number): number {
  const t = clamp((value - from) / (to - from), 0, 1)
  return t * t * (3 - 2 * t)
}

/** The easing of a CSS `cubic-bezier()`. */
export function bezierEase(x1: number, y1: number, x2: number, y2: number): (x: number) => number {
  const along = (s: number, p1: number, p2: number) =>
    3 * (1 - s) ** 2 * s * p1 + 3 * (1 - s) * s ** 2 * p2 + s ** 3
  return (x) => {
    if (x <= 0) return 0
    if (x >= 1) return 1
    let [low, high] = [0, 1]
    for (let turn = 0; turn < 24; turn += 1) {
      const middle = (low + high) / 2
      if (along(middle, x1, x2) < x) low = middle
      else high = middle
    }
    return along((low + high) / 2, y1, y2)
  }
}

/** Fast at first, then a long settling. */
const EASING_POINTS = [0.22, 1, 0.36, 1] as const
const EASING = bezierEase(...EASING_POINTS)
export const RIM_EASING = bezierEase(0.42, 0, 0.58, 1)

/** The easing with which the front travels. */
export function frontEasing(style: Partial<Record<'easeX1' | 'easeY1' | 'easeX2' | 'easeY2', number>>) {
  const [x1, y1, x2, y2] = EASING_POINTS
  const { easeX1 = x1, easeY1 = y1, easeX2 = x2, easeY2 = y2 } = style
  const isUsual = easeX1 === x1 && easeY1 === y1 && easeX2 === x2 && easeY2 === y2
  return isUsual ? EASING : bezierEase(clamp(easeX1, 0, 1), easeY1, clamp(easeX2, 0, 1), easeY2)
}
