import { unrefTimer } from './unref-timer.ts'

/** A timer that fires this late was held up by a computer that slept or a process that stood still. */
const LATE_MS = 200

/**
 * Calls the function when the work has taken too long, and returns a function that cancels this. Work that was held up by a
 * sleep of the computer gets `moreMs` once, in which an answer that came before the sleep is read too.
 */
export function awakeTimeout(limitMs: number, moreMs: number, onTimeout: () => void): () => void {
  const dueAt = performance.now() + limitMs
  let timer = setTimeout(() => {
    if (performance.now() - dueAt <= LATE_MS) return onTimeout()
    timer = setTimeout(onTimeout, moreMs)
    unrefTimer(timer)
  }, limitMs)
  unrefTimer(timer)
  return () => clearTimeout(timer)
}
