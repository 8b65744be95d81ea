export interface PowerEvents {
  suspend: () => void
  resume: () => void
  'lock-screen': () => void
  'unlock-screen': () => void
}

export interface Power {
  /** Seconds since the last keyboard or pointer input. */
  idleSeconds(): number
  /** Whether the screen is locked now, also when that was so before Jarn started. */
  isLocked(): boolean
  on<E extends keyof PowerEvents>(event: E, listener: PowerEvents[E]): () => void
}
