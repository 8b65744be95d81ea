export interface PowerEvents {
  suspend: () => void
  resume: () => void
  'lock-screen': () => void
  'unlock-screen': () => void
}

export interface Power {
  /** How long ago anybody touched the keyboard or the pointer. */
  idleSeconds(): number
  on<E extends keyof PowerEvents>(event: E, listener: PowerEvents[E]): () => void
}
