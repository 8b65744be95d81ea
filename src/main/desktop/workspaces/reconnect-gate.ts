/** A display that was just plugged in changes a few times before it stays as it is. */
const RECONNECT_DEBOUNCE_MS = 2500
const RECONNECT_COOLDOWN_MS = 10 * 60 * 1000

interface ReconnectOfferGateDeps {
  /** Hears the ids of the displays that were added since it was last called. */
  onSettled(ids: number[]): void
}

/** Lets displays settle before anything is offered for them, and keeps a loose cable from nagging. */
export class ReconnectOfferGate {
  readonly #deps: ReconnectOfferGateDeps
  readonly #added = new Set<number>()
  readonly #offeredAt = new Map<string, number>()
  #timer: NodeJS.Timeout | undefined

  constructor(deps: ReconnectOfferGateDeps) {
    this.#deps = deps
  }

  noteAdded(id: number): void {
    this.#added.add(id)
    this.restart()
  }

  noteMetrics(): void {
    if (this.pending()) this.restart()
  }

  pending(): boolean {
    return this.#timer !== undefined
  }

  restart(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      const ids = [...this.#added]
      this.#added.clear()
      this.#deps.onSettled(ids)
    }, RECONNECT_DEBOUNCE_MS)
    this.#timer.unref()
  }

  offerAllowed(key: string): boolean {
    const last = this.#offeredAt.get(key)
    return last === undefined || Date.now() - last >= RECONNECT_COOLDOWN_MS
  }

  markOffered(key: string): void {
    this.#offeredAt.set(key, Date.now())
  }
}
