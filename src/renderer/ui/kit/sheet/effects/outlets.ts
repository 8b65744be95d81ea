import type { EffectValues } from './values.ts'

/** An element of the page that follows a sheet. */
export interface Outlet {
  element: HTMLElement
  /** Style values from the smallest to the largest snap point, such as `{ scale: ['1', '0.94'] }`. */
  keyframes?: Record<string, string[]>
}

const HOLD_MS = 1000

/** Holds the keyframes of outlets at a place between their ends. */
export function createOutletHolds(outlets: () => readonly Outlet[]) {
  const holds = new Map<HTMLElement, Animation>()
  return {
    write({ expand }: EffectValues) {
      for (const { element, keyframes } of outlets()) {
        if (!keyframes) continue
        const hold = holds.get(element) ?? element.animate(keyframes, { duration: HOLD_MS, fill: 'both' })
        holds.set(element, hold)
        hold.pause()
        hold.currentTime = expand * HOLD_MS
      }
    },
    release() {
      for (const hold of holds.values()) hold.cancel()
      holds.clear()
    },
  }
}
