import type { Owner } from './owner.ts'

/** When the line was last in use, and whether its owner was told that it only lingers. */
export class Activity {
  readonly #owner: Owner
  #lastAt = Date.now()
  #lingerEndsAt: number | null = null

  constructor(owner: Owner) {
    this.#owner = owner
  }

  get lastAt(): number {
    return this.#lastAt
  }

  note(): void {
    this.#lastAt = Date.now()
    this.reportLinger(null)
  }

  reportLinger(endsAt: number | null): void {
    if (endsAt === this.#lingerEndsAt) return
    this.#lingerEndsAt = endsAt
    this.#owner.notify('onLinger', endsAt)
  }
}
