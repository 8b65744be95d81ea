import { unrefTimer } from './unref-timer.ts'

/** A timer that fires this late was held up by a computer that slept or a process that stood still. */
const LATE_MS = 200
/** How much longer the work may then take, because it was held up as well. */
const EXTENSION_MS = 500

/** Resolves with the work's result, or with the fallback if the work is absent, fails or takes longer. */
export async function settledWithin<T, F>(
  work: Promise<T> | (() => Promise<T>) | undefined,
  limitMs: number,
  fallback: F,
  onTimeout?: () => void,
): Promise<T | F> {
  if (work === undefined) return fallback
  const late = Promise.withResolvers<F>()
  function giveUp(): void {
    late.resolve(fallback)
    onTimeout?.()
  }
  const dueAt = performance.now() + limitMs
  let timer = setTimeout(() => {
    if (performance.now() - dueAt <= LATE_MS) return giveUp()
    timer = setTimeout(giveUp, EXTENSION_MS)
    unrefTimer(timer)
  }, limitMs)
  unrefTimer(timer)
  try {
    return await Promise.race([typeof work === 'function' ? work() : work, late.promise])
  } catch {
    return fallback
  } finally {
    clearTimeout(timer)
  }
}
