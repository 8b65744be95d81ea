/** How one write of a store ended. */
export interface PersistenceEvent {
  /** The store's short name, as its owner gives it. */
  store: string
  ok: boolean
  diskFull: boolean
  /** The system's code of a failure. */
  code?: string
  path?: string
}

type PersistenceListener = (event: PersistenceEvent) => void

const listeners = new Set<PersistenceListener>()

export function onPersistence(listener: PersistenceListener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/**
 * Writers call this in the middle of handling a write, the log's own included. So it never throws, and
 * listeners hear of it only afterwards: they may log and store as they like.
 */
export function reportPersistence(event: PersistenceEvent): void {
  queueMicrotask(() => {
    for (const listener of [...listeners]) {
      try {
        listener(event)
      } catch (error) {
        console.error(`[jarn-durable] a listener failed on the write of ${event.store}`, error)
      }
    }
  })
}
