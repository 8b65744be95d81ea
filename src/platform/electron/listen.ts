import type { EventEmitter } from 'node:events'

/** A subscribe function for each event of a platform interface. */
export type Subscriptions<Events> = { [E in keyof Events]: (listener: Events[E]) => () => void }

/** Adds a listener and returns an unsubscribe function. */
// biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own; the callers name them.
export function listen(source: EventEmitter, event: string, listener: (...args: any[]) => void): () => void {
  source.on(event, listener)
  return () => source.off(event, listener)
}
