type Listeners<Table> = { [E in keyof Table]: (...args: never[]) => void }

/** A table of events: the name of each with the function that hears it. */
export interface Events<Table extends Listeners<Table>> {
  /** Gives the function that takes the listener away. */
  on<E extends keyof Table>(event: E, listener: Table[E]): () => void
  emit<E extends keyof Table>(event: E, ...args: Parameters<Table[E]>): void
}

export function createEvents<Table extends Listeners<Table>>(): Events<Table> {
  const entries = new Map<keyof Table, { listener: (...args: never[]) => void }[]>()
  return {
    on(event, listener) {
      const entry = { listener }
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
