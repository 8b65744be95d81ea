/** Each call that waits for a program that hangs holds one of the four threads that Node has for such calls. */
const MAX_RUNNING = 3

/**
 * Limits how long a caller waits for work that can't be stopped. The work goes on after its time; another call with
 * the same key joins it. Resolves with undefined when the time is up, or when too much work is still running.
 */
export function createDeadlines() {
  const running = new Map<string, Promise<unknown>>()

  return async function within<T>(
    key: string,
    ms: number,
    work: (isLate: () => boolean) => Promise<T>,
  ): Promise<T | undefined> {
    let late = false
    let task = running.get(key) as Promise<T> | undefined
    if (!task) {
      if (running.size >= MAX_RUNNING) return undefined
      task = work(() => late).finally(() => running.delete(key))
      task.catch(() => {})
      running.set(key, task)
    }
    const { promise: timeUp, resolve } = Promise.withResolvers<undefined>()
    const timer = setTimeout(() => {
      late = true
      resolve(undefined)
    }, ms)
    try {
      return await Promise.race([task, timeUp])
    } finally {
      clearTimeout(timer)
    }
  }
}
