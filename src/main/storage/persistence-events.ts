import { createListeners } from '../../shared/util/listeners.ts'

/** The outcome of one write of a store. */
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
 * Writers, including the log, call this while handling a write. So it never throws, and listeners run later,
 * when they can safely log and store.
 */
export function reportPersistence(event: PersistenceEvent): void {
  queueMicrotask(() => listeners.emit(event))
}
