type Listener<Args extends unknown[]> = (...args: Args) => void

/** Creates a set of listeners. `what` names it in the log. */
export function createListeners<Args extends unknown[]>(what: string) {
  const listeners = new Set<Listener<Args>>()
  return {
    get size() {
      return listeners.size
    },

    /** Returns an unsubscribe function. */
    add(listener: Listener<Args>): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    /** An error in one listener reaches neither the others nor the caller. */
    emit(...args: Args): void {
      for (const listener of [...listeners]) {
        try {
          listener(...args)
        } catch (error) {
          // Deferred, because the caller may be the logger itself, in the middle of a line.
          queueMicrotask(() => console.error(`${what}: a listener failed:`, error))
        }
      }
    },
  }
}
