/*
 * Moves a window in 24 steps of 15 ms, about 360 ms in all, and keeps the latest timer so that a
 * new slide stops the one before.
 */
import type { Point } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'

const STEPS = 24
const STEP_MS = 15

/** Returns the function that glides a window to a place. One slide replaces another. */
export function createSlide() {
  let timer: NodeJS.Timeout | undefined
  return function slideWindowTo(window: AppWindow, to: Point): void {
    clearInterval(timer)
    const from = window.bounds()
    let step = 0
    const slide = setInterval(() => {
      // The window can be destroyed during a slide, and its bounds must not be set after that.
      if (window.isDestroyed()) return clearInterval(slide)
      step++
      // Fast at first, then slowing: step 12 is already at 1 - 0.5 ** 3 = 0.875, and step 24 gives
      // exactly 1, so the window ends on its target.
      const done = 1 - (1 - step / STEPS) ** 3
      window.setBounds({
        x: Math.round(from.x + (to.x - from.x) * done),
        y: Math.round(from.y + (to.y - from.y) * done),
      })
      if (step === STEPS) clearInterval(slide)
    }, STEP_MS)
    timer = slide
  }
}
