type Listener<Args extends unknown[]> = (...args: Args) => void

/** Keeps those who want to hear of something; `what` names it in the log. */
export function createListeners<Args extends unknown[]>(what: string) {
  const listeners = new Set<Listener<Args>>()
  return {
    get size() {
      return listeners.size
    },

    /** Gives the function that ends it. */
    add(listener: Listener<Args>): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    /** What goes wrong with one listener is no matter of the others, nor of the caller. */
    tell(...args: Args): void {
      for (const listener of [...listeners]) {
        try {
          listener(...args)
        } catch (error) {
          // The caller may be the log itself, in the middle of a line.
          queueMicrotask(() => console.error(`${what}: a listener failed:`, error))
        }
      }
    },
  }
}
