/*
 * Runs the clock aligner on the page's real clocks and timers, and carries its pings and reports
 * over IPC once the page has loaded.
 */
import type { IpcClient } from './client.ts'
import { createClockAligner } from './clock-aligner.ts'

const IDLE_TIMEOUT_MS = 5000
const IDLE_FALLBACK_MS = 250

function whenIdle(run: () => void): void {
  // The timeout gives a page that stays busy its run as well, after about five seconds.
  if (typeof requestIdleCallback === 'function') requestIdleCallback(run, { timeout: IDLE_TIMEOUT_MS })
  else setTimeout(run, IDLE_FALLBACK_MS)
}

/** Lets the main process place this page's trace spans among its own. */
export function alignPageClock({ invoke }: IpcClient): void {
  const aligner = createClockAligner({
    ping: (probe) => invoke('jarn:trace:clock', probe),
    report: (alignment) => invoke('jarn:trace:clockAlign', alignment),
    perfNow: () => performance.timeOrigin + performance.now(),
    wallNow: () => Date.now(),
    setTimer: (run, ms) => window.setTimeout(run, ms),
    clearTimer: (timer) => window.clearTimeout(timer),
    whenIdle,
  })
  // A page that has finished loading gets no further `load` event, so it must start at once.
  if (document.readyState === 'complete') aligner.start()
  else window.addEventListener('load', () => aligner.start(), { once: true })
}
