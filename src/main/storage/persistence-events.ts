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

const lostListeners = createListeners<[path: string]>('[jarn-durable] lost stores')
/** Calls back with the path of a store that could be read neither from its file nor from its second copy. */
export const onLostStore = lostListeners.add
export const reportLostStore = (path: string): void => queueMicrotask(() => lostListeners.emit(path))

const listeners = createListeners<[event: PersistenceEvent]>('[jarn-durable] writes')
export const onPersistence = listeners.add

/**
 * Writers, including the log, call this while handling a write. So it never throws, and listeners run later,
 * when they can safely log and store.
 */
export function reportPersistence(event: PersistenceEvent): void {
  queueMicrotask(() => listeners.emit(event))
}
