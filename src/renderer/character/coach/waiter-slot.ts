/** Holds the one wait of a kind that can be settled from outside. */
export class WaiterSlot<Outcome> {
  #settle: ((outcome: Outcome) => void) | null = null

  /** Returns a function that empties the slot, if it still holds this waiter. */
  arm(settle: (outcome: Outcome) => void): () => void {
    this.#settle = settle
    return () => {
      if (this.#settle === settle) this.#settle = null
    }
  }

  /** Returns false when nothing waits. */
  resolve(outcome: Outcome): boolean {
    const settle = this.#settle
    this.#settle = null
    settle?.(outcome)
    return settle !== null
  }
}
