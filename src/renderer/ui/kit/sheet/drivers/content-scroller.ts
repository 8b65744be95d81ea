import { scrollForward } from './scroll-area.ts'
import type { Side } from './side.ts'

/** The share of its speed that coasting content keeps in each millisecond. */
const DECELERATION_RATE = 0.998
/** In pixels per millisecond. */
const LEAST_VELOCITY = 0.01

export interface ContentScroller {
  /** Scrolls the content at the next step. */
  scroll(delta: number): void
  coast(velocity: number, startTime: number): void
  /** Returns whether the content still coasts. */
  step(now: number): boolean
  stop(): void
}

/** Scrolls the content of a sheet when a gesture is handed to it. */
export function createContentScroller(area: HTMLElement, side: Side): ContentScroller {
  let pending = 0
  let coasting: { velocity: number; startTime: number; covered: number } | undefined

  return {
    scroll(delta) {
      pending += delta
    },
    coast(velocity, startTime) {
      coasting = { velocity, startTime, covered: 0 }
    },
    step(now) {
      if (coasting) {
        const { velocity, startTime, covered } = coasting
        const kept = DECELERATION_RATE ** Math.max(0, now - startTime)
        const distance = (velocity * (kept - 1)) / Math.log(DECELERATION_RATE)
        pending += distance - covered
        coasting = Math.abs(velocity * kept) < LEAST_VELOCITY ? undefined : { ...coasting, covered: distance }
      }
      pending -= scrollForward(area, side, pending)
      return coasting !== undefined
    },
    stop() {
      coasting = undefined
      pending = 0
    },
  }
}
