import { awakeTimeout } from './awake-timeout.ts'

/** How much longer the work may take after the computer slept, because it was held up as well. */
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
  const cancel = awakeTimeout(limitMs, EXTENSION_MS, () => {
    late.resolve(fallback)
    onTimeout?.()
  })
  try {
    return await Promise.race([typeof work === 'function' ? work() : work, late.promise])
  } catch {
    return fallback
  } finally {
    cancel()
  }
}
