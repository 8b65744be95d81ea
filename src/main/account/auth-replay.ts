import type { DesktopConfig } from '../app/configuration.ts'
import { readJson } from './session.ts'

const UNAUTHORIZED = 401

/** A backend call was refused for its token. Other errors say the same by their `status`. */
export class UnauthorizedError extends Error {
  readonly status = UNAUTHORIZED
}

type Refresh = (rejectedToken: string) => Promise<string | null>

/** Runs the call, and once more with a fresh token when its token was refused. */
export async function callWithAuthReplay<T>(
  call: (token: string) => Promise<T>,
  token: string,
  refresh: Refresh,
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

export interface EdgePostDeps extends Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'> {
  getAccessToken(): Promise<string | null | undefined>
  refresh?: Refresh
  timeoutMs?: number
}

/** Calls a backend function for the signed-in user, and never for anybody else. */
export async function postEdge(
  { supabaseUrl, supabaseAnonKey, getAccessToken, refresh = async () => null, timeoutMs }: EdgePostDeps,
  name: string,
  body: object,
): Promise<'signed_out' | { status: number; json: Record<string, unknown> }> {
  const token = await getAccessToken().catch(() => null)
  if (!token) return 'signed_out'
  const post = async (bearer: string) => {
    const response = await fetch(`${supabaseUrl.replace(/\/$/, '')}/functions/v1/${name}`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        authorization: `Bearer ${bearer}`,
        apikey: supabaseAnonKey,
      },
      body: JSON.stringify(body),
      signal: timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs),
    })
    if (response.status === UNAUTHORIZED) throw new UnauthorizedError(`${name} refused the token`)
    const reply = await readJson(response)
    const json = typeof reply === 'object' && !Array.isArray(reply) ? reply : null
    return { status: response.status, json: (json ?? {}) as Record<string, unknown> }
  }
  return callWithAuthReplay(post, token, refresh)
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
      // The calls fail all the same.
    }
  }

  reset(): void {
    this.#openUntil = 0
    this.#told = false
  }
}
