/** How long the user drew on the screen during one hold. */
export class DrawingTime {
  #drew = false
  #finishedMs = 0
  #since: number | undefined

  get drew(): boolean {
    return this.#drew
  }

  get ms(): number {
    return this.#finishedMs + (this.#since === undefined ? 0 : Date.now() - this.#since)
  }

  set(drawing: boolean): void {
    this.#finishedMs = this.ms
    this.#since = drawing ? Date.now() : undefined
    this.#drew ||= drawing
  }
}
