/**
 * Keeps a list of listeners for each event and calls them synchronously, in the order of
 * registration. A listener that throws ends that `emit`, so the later ones don't hear the event.
 */
type Listeners<Table> = { [E in keyof Table]: (...args: never[]) => void }

/** A typed event emitter. `Table` maps event names to listener types. */
export interface Events<Table extends Listeners<Table>> {
  /** Returns an unsubscribe function. */
  on<E extends keyof Table>(event: E, listener: Table[E]): () => void
  emit<E extends keyof Table>(event: E, ...args: Parameters<Table[E]>): void
}

export function createEvents<Table extends Listeners<Table>>(): Events<Table> {
  const entries = new Map<keyof Table, { listener: (...args: never[]) => void }[]>()
  return {
    on(event, listener) {
      // The entry is what gets removed, so a function registered twice loses only the registration
      // that is unsubscribed.
      const entry = { listener }
      // A new array, because `emit` may be walking the old one.
      entries.set(event, [...(entries.get(event) ?? []), entry])
      return () => {
        entries.set(
          event,
          entries.get(event)!.filter((other) => other !== entry),
        )
      }
    },
    emit(event, ...args) {
      for (const { listener } of entries.get(event) ?? []) listener(...(args as never[]))
    },
  }
}
