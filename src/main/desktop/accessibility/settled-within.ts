/** Gives what the promise gives, or the fallback when that fails or takes longer. */
export function settledWithin<T, F>(promise: Promise<T>, ms: number, fallback: F): Promise<T | F> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(fallback), ms)
    timer.unref()
    promise.then(resolve, () => resolve(fallback)).finally(() => clearTimeout(timer))
  })
}
