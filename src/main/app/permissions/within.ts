/** The work's result, or the fallback when it takes too long or fails. */
export async function within<T, F>(work: Promise<T>, timeoutMs: number, fallback: F): Promise<T | F> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<F>((resolve) => {
    timer = setTimeout(() => resolve(fallback), timeoutMs)
  })
  try {
    return await Promise.race([work, late])
  } catch {
    return fallback
  } finally {
    clearTimeout(timer)
  }
}
