/** Resolves to true when the time has passed, and to false as soon as the signal aborts. */
export function sleepAbortable(ms: number, signal?: AbortSignal): Promise<boolean> {
  if (signal?.aborted) return Promise.resolve(false)
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', finish)
      resolve(!signal?.aborted)
    }
    const timer = setTimeout(finish, Math.max(0, ms))
    signal?.addEventListener('abort', finish)
  })
}
