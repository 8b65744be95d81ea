/** The mulberry32 generator. The same seed gives the same numbers. */
export class Rng {
  #state: number

  constructor(seed: string) {
    // FNV-1a
    const hash = [...seed].reduce(
      (sum, letter) => Math.imul(sum ^ letter.codePointAt(0)!, 0x01000193),
      0x811c9dc5,
    )
    this.#state = hash >>> 0 || 1
  }

  /** From 0 up to, but not including, 1. */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) >>> 0
    let t = this.#state
    t = Math.imul(t ^ (t >>> 15), t | 1)
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }

  range(low: number, high: number): number {
    return low + (high - low) * this.next()
  }
}
