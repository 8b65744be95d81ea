const RETRY_BASE_MS = 1000
const RETRY_MAX_MS = 8000
const DOM_BREAKER_TRIP = 2
const DOM_BREAKER_BASE_MS = 15_000
const DOM_BREAKER_MAX_MS = 240_000

/** Spaces out failing reads of one window. Another window, or new input from the user, starts a fresh count. */
export class DomRetry {
  #current = { key: '', failures: 0, blockedUntil: 0 }

  /** Returns the key for the other methods; empty when the window is not known. */
  scope(
    app: string,
    displayId: number,
    identity?: { pid: number; windowId: number; inputAt: number },
  ): string {
    if (!identity || !(identity.pid > 0 && identity.windowId > 0 && Number.isFinite(identity.inputAt)))
      return ''
    const key = [app, displayId, identity.pid, identity.windowId, identity.inputAt].join(':')
    if (key !== this.#current.key) this.#current = { key, failures: 0, blockedUntil: 0 }
    return key
  }

  #isCurrent = (key: string) => key !== '' && key === this.#current.key

  blocked(key: string): boolean {
    return this.#isCurrent(key) && Date.now() < this.#current.blockedUntil
  }

  failed(key: string): void {
    if (!this.#isCurrent(key) || ++this.#current.failures < 2) return
    this.#current.blockedUntil =
      Date.now() + Math.min(RETRY_MAX_MS, RETRY_BASE_MS * 2 ** (this.#current.failures - 2))
  }

  succeeded(key: string): void {
    if (this.#isCurrent(key)) this.#current = { key, failures: 0, blockedUntil: 0 }
  }
}

/** Skips a browser whose reads keep timing out, for twice as long after each further timeout. */
export class DomAppBreaker {
  #apps = new Map<string, { failures: number; until: number }>()

  open(app: string): boolean {
    return Date.now() < (this.#apps.get(app)?.until ?? 0)
  }

  /** Returns true when this failure opened the breaker. */
  failed(app: string): boolean {
    const failures = (this.#apps.get(app)?.failures ?? 0) + 1
    const trips = failures - DOM_BREAKER_TRIP
    const until = trips < 0 ? 0 : Date.now() + Math.min(DOM_BREAKER_MAX_MS, DOM_BREAKER_BASE_MS * 2 ** trips)
    this.#apps.set(app, { failures, until })
    return trips >= 0
  }

  succeeded(app: string): void {
    this.#apps.delete(app)
  }
}
