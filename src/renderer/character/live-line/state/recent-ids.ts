/** A set that keeps only the newest `max` ids. */
export class RecentIds {
  readonly #max: number
  #ids: string[] = []

  constructor(max: number) {
    this.#max = max
  }

  add(id: string): void {
    if (!this.has(id)) this.#ids = [...this.#ids, id].slice(-this.#max)
  }

  some(matches: (id: string) => boolean): boolean {
    return this.#ids.some(matches)
  }

  has(id: string): boolean {
    return this.#ids.includes(id)
  }
}
