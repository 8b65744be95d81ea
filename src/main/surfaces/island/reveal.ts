/*
 * Polls the page until it is in its entry pose, waits briefly for a paint, and then shows the
 * window. A backstop timer started at the same time leads to the same `showNow`, so whichever
 * comes first wins. The `inFlight` object identifies the current reveal; once it is replaced or
 * cleared, an older poll ends without a show.
 */
import type { AppWindow } from '../../../platform/windows.ts'
import { pause } from '../../../shared/util/pause.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'

const REVEAL_ACK_POLL_MS = 8
const COMPOSITE_CAP_MS = 40
/** The window is shown after this time even if its page never draws the entry pose. */
export const REVEAL_BACKSTOP_MS = 300
const PAINT_PROBE_MS = 300

const IS_ENTERING_JS = `document.querySelector('.notch--enter') !== null`
const PAINT_STATE_JS = `document.querySelector('.notch-root.notch-root--unrevealed') ? 'unrevealed' : ${IS_ENTERING_JS} ? 'entering' : 'painted'`

type PaintState = 'unrevealed' | 'entering' | 'painted' | 'unknown'

export async function islandPaintState({ page }: AppWindow): Promise<PaintState> {
  const state = await settledWithin(page.run(PAINT_STATE_JS), PAINT_PROBE_MS, 'unknown')
  return state === 'unrevealed' || state === 'entering' || state === 'painted' ? state : 'unknown'
}

export type Reveal = ReturnType<typeof createReveal>

/** Keeps the window hidden until its page has drawn the entry pose, so that no stale frame is seen. */
export function createReveal() {
  let inFlight: { backstop: NodeJS.Timeout } | null = null
  let waiters: (() => void)[] = []

  // Keeps the waiters, which a restarted reveal still serves. Calling off a show for good needs
  // `dropWaiters` as well.
  function cancelPendingReveal(): void {
    clearTimeout(inFlight?.backstop)
    inFlight = null
  }

  function showNow(window: AppWindow): void {
    cancelPendingReveal()
    window.setThrottleWhenHidden(false)
    if (!window.isVisible()) window.showInactive()
    // The list is swapped first, so a waiter added during this run is left for the next show.
    const due = waiters
    waiters = []
    runSteps('showing the island', ...due)
  }

  async function untilEntryPosePainted({ page }: AppWindow, current: () => boolean): Promise<void> {
    while (current() && (await page.run(IS_ENTERING_JS)) !== true) await pause(REVEAL_ACK_POLL_MS)
    if (!current()) return
    const start = Date.now()
    const painted = page.paint().then(() => true)
    // After 40 ms the result is false and the caller shows the window all the same; only the log
    // line is lost.
    if (await settledWithin(painted, COMPOSITE_CAP_MS, false)) {
      console.log(`[jarn-latency] notch reveal composited in ${Date.now() - start}ms`)
    }
  }

  return {
    cancelPendingReveal,
    showNow,
    pending: () => inFlight !== null,
    addWaiter: (run: () => void) => void waiters.push(run),

    dropWaiters(): void {
      waiters = []
    },

    revealWhenSquashed(window: AppWindow): void {
      cancelPendingReveal()
      const mine = { backstop: setTimeout(showNow, REVEAL_BACKSTOP_MS, window) }
      inFlight = mine
      const current = () => inFlight === mine
      const show = () => {
        if (current()) showNow(window)
      }
      // A throttled page draws nothing.
      window.setThrottleWhenHidden(false)
      // A failed script shows the window too. `current` stops a reveal that was cancelled or that
      // the backstop has already ended.
      untilEntryPosePainted(window, current).then(show, show)
    },
  }
}
