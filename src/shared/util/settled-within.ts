import { unrefTimer } from './unref-timer.ts'

/** Resolves with the work's result, or with the fallback if the work is absent, fails or takes longer. */
export async function settledWithin<T, F>(
  work: Promise<T> | (() => Promise<T>) | undefined,
  limitMs: number,
  fallback: F,
  onTimeout?: () => void,
): Promise<T | F> {
  if (work === undefined) return fallback
  const late = Promise.withResolvers<F>()
  const timer = setTimeout(() => {
    late.resolve(fallback)
    onTimeout?.()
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
