import { createListeners } from '../../shared/util/listeners.ts'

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

const listeners = createListeners<[event: PersistenceEvent]>('[jarn-durable] writes')
export const onPersistence = listeners.add

/**
 * Writers call this in the middle of handling a write, the log's own included. So it never throws, and
 * listeners hear of it only afterwards: they may log and store as they like.
 */
export function reportPersistence(event: PersistenceEvent): void {
  queueMicrotask(() => listeners.tell(event))
}
