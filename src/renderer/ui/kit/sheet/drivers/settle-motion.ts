import { settleTime, solveSpring, springLinearEasing } from '../../../motion/settle.ts'
import type { GestureEffect } from '../gesture/gesture.ts'
import { type Side, translateValue } from './side.ts'

const FADE_MS = 200
const SAMPLE_MS = 1000 / 60

type SettleEffect = Extract<GestureEffect, { type: 'settle' }>

interface Place {
  side: Side
  size: number
}

interface SettlePlan {
  duration: number
  extentAt(elapsed: number): number
  /** The extent that the sheet has below the animation. */
  placed: number
  /** Animates the sheet element. */
  start(sheet: HTMLElement, place: Place): Animation
}

/** Lets a sheet follow its spring. */
export function planSpring({ from, to, velocity, response, dampingRatio }: SettleEffect): SettlePlan {
  const spring = solveSpring(response, dampingRatio, from - to, velocity)
  const duration = Math.abs(to - from) < 0.5 && velocity === 0 ? 0 : settleTime(spring)
  const extentAt = (elapsed: number) => to + spring.position(elapsed)
  return {
    duration,
    extentAt,
    placed: to,
    start(sheet, { side, size }) {
      const translate = (extent: number) => translateValue(side, size - extent)
      // An easing cannot express a motion that ends where it began.
      if (Math.abs(to - from) < 1) {
        const count = Math.ceil(duration / SAMPLE_MS)
        const samples = Array.from({ length: count }, (_, i) => translate(extentAt((i * duration) / count)))
        return sheet.animate({ translate: [...samples, translate(to)] }, { duration, fill: 'backwards' })
      }
      const easing = springLinearEasing(spring, from, to, duration)
      return sheet.animate(
        { translate: [translate(from), translate(to)] },
        { duration, easing, fill: 'backwards' },
      )
    },
  }
}

/** For people who prefer reduced motion: a sheet fades in and out, and changes its extent at once. */
export function planReduced({ from, to }: SettleEffect, opens: boolean, closes: boolean): SettlePlan {
  const duration = opens === closes ? 0 : FADE_MS
  return {
    duration,
    extentAt: (elapsed) => (duration ? from + (to - from) * Math.min(1, elapsed / duration) : to),
    // A closing sheet stays where it is until it has faded.
    placed: duration && closes ? from : to,
    start: (sheet) => sheet.animate({ opacity: opens ? [0, 1] : [1, 0] }, { duration, fill: 'both' }),
  }
}
