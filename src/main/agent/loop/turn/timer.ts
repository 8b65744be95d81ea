/** A restartable timeout that does not keep the process alive. */
export class Timer {
  #handle?: NodeJS.Timeout

  get running(): boolean {
    return this.#handle !== undefined
  }

  start(ms: number, callback: () => void): void {
    this.clear()
    this.#handle = setTimeout(() => {
      this.#handle = undefined
      callback()
    }, ms).unref()
  }

  clear(): void {
    clearTimeout(this.#handle)
    this.#handle = undefined
  }
}
