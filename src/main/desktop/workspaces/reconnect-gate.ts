/** A newly connected display changes several times before it settles. */
const RECONNECT_DEBOUNCE_MS = 2500
const RECONNECT_COOLDOWN_MS = 10 * 60 * 1000

interface ReconnectOfferGateDeps {
  /** Called with the ids of the displays added since the last call. */
  onSettled(ids: number[]): void
}

/** Debounces display changes, and rate-limits offers for a display that keeps reconnecting. */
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
