/** Lets a page abort its calls by id. A new call with the same id aborts the older one. */
export function createAbortableCalls() {
  const running = new Map<unknown, AbortController>()
  return {
    async run<T>(id: string, call: (signal: AbortSignal) => Promise<T>): Promise<T> {
      const controller = new AbortController()
      running.get(id)?.abort()
      running.set(id, controller)
      try {
        return await call(controller.signal)
      } finally {
        if (running.get(id) === controller) running.delete(id)
      }
    },
    /** Returns true if a call with this id was running and not yet aborted. */
    abort(id: unknown): boolean {
      running.get(id)?.abort()
      return running.delete(id)
    },
  }
}
