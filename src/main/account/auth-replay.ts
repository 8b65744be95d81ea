export const UNAUTHORIZED = 401

/** A backend call was refused because of its token. Other errors can signal the same through their `status`. */
export class UnauthorizedError extends Error {
  readonly status = UNAUTHORIZED
}

/** Returns a fresh token for a refused one, or null when none is available. */
export type RefreshToken = (rejectedToken: string) => Promise<string | null>

/** Runs the call, and once more with a fresh token when its token was refused. */
export async function callWithAuthReplay<T>(
  call: (token: string) => Promise<T>,
  token: string,
  refresh: RefreshToken,
): Promise<T> {
  try {
    return await call(token)
  } catch (error) {
    if ((error as Partial<UnauthorizedError> | null)?.status !== UNAUTHORIZED) throw error
    const fresh = await refresh(token).catch(() => null)
    if (!fresh) throw error
    return call(fresh)
  }
}

const BREAKER_OPEN_MS = 5 * 60_000
const BREAKER_NOTICE = "Jarn can't confirm your sign-in right now. Try again in a few minutes."

/** Stops the refreshing while the backend refuses even fresh tokens. */
export class AuthReplayBreaker {
  readonly #now: () => number
  readonly #notice: (line: string) => void
  #openUntil = 0
  #told = false

  constructor(now: () => number, notice: (line: string) => void) {
    this.#now = now
    this.#notice = notice
  }

  isOpen(): boolean {
    return this.#now() < this.#openUntil
  }

  trip(): void {
    this.#openUntil = this.#now() + BREAKER_OPEN_MS
    if (this.#told) return
    this.#told = true
    try {
      this.#notice(BREAKER_NOTICE)
    } catch {
      // The calls fail regardless.
    }
  }

  reset(): void {
    this.#openUntil = 0
    this.#told = false
  }
}
