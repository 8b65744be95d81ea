import type { EventEmitter } from 'node:events'

/** How to hear each event of a table, with what the platform's interfaces say about it. */
export type Subscriptions<Events> = { [E in keyof Events]: (listener: Events[E]) => () => void }

/** Adds a listener and gives the function that takes it away. */
// biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own; the callers name them.
export function listen(source: EventEmitter, event: string, listener: (...args: any[]) => void): () => void {
  source.on(event, listener)
  return () => source.off(event, listener)
}
