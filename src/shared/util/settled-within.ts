import { unrefTimer } from './unref-timer.ts'

/** Gives what the work gives, or the fallback when that fails or takes longer. */
export async function settledWithin<T, F>(work: Promise<T>, limitMs: number, fallback: F): Promise<T | F> {
  const late = Promise.withResolvers<F>()
  const timer = setTimeout(() => late.resolve(fallback), limitMs)
  unrefTimer(timer)
  try {
    return await Promise.race([work, late.promise])
  } catch {
    return fallback
  } finally {
    clearTimeout(timer)
  }
}
