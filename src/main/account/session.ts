import type { SessionInfo, SessionLifecycle } from '../../shared/ipc/account.ts'
import { asObject, type JsonObject, numberOr, parseJson, textOr } from '../../shared/util/json.ts'

/** The user record in the auth service's format. */
export interface AuthUser {
  id: string
  email?: string
  created_at?: string
  user_metadata?: { full_name?: string; name?: string; given_name?: string }
  [field: string]: unknown
}

export interface StoredSession {
  access_token: string
  /** Valid for one refresh. */
  refresh_token: string
  /** ISO time by this machine's clock. */
  expires_at: string
  user: AuthUser
  /** Absent for a session from the OAuth consent page, which is refreshed at another endpoint. */
  flow?: 'gotrue'
}

/** Returns null for a stored value that is no session, such as another version's. */
export function readStoredSession(value: unknown): StoredSession | null {
  const stored = asObject(value)
  const user = readUser(stored?.user)
  const access_token = textOr(stored?.access_token, '')
  return stored && user && access_token ? ({ ...stored, access_token, user } as StoredSession) : null
}

export interface TokenReply {
  access_token: string
  /** Empty when the reply has none. */
  refresh_token: string
  expires_in?: unknown
  user?: AuthUser
}

export const FALLBACK_LIFETIME_S = 3600

/** Returns undefined for a value without an id. */
export function readUser(value: unknown): AuthUser | undefined {
  const user = asObject(value)
  const id = textOr(user?.id, '')
  return id ? { ...user, id } : undefined
}

export function readTokenReply(reply: JsonObject | null): TokenReply {
  const access_token = textOr(reply?.access_token, '')
  if (!reply || !access_token) throw new Error('the reply holds no access token')
  return {
    access_token,
    refresh_token: textOr(reply.refresh_token, ''),
    expires_in: reply.expires_in,
    user: readUser(reply.user),
  }
}

/**
 * Returns null for a reply that is not a JSON object. The parser's error is dropped because it could quote a
 * token.
 */
export async function readJson(response: Response): Promise<JsonObject | null> {
  return asObject(await response.json().catch(() => null))
}

function readClaims(token: string): JsonObject {
  return asObject(parseJson(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())) ?? {}
}

const jwtExpSeconds = (token: string) => numberOr(readClaims(token).exp, null)
const jwtIatSeconds = (token: string) => numberOr(readClaims(token).iat, null)

/** Counted from the receipt, so that a wrong clock on this machine doesn't shift it. */
export function expiresAtFromToken(
  { access_token, expires_in }: Pick<TokenReply, 'access_token' | 'expires_in'>,
  now: number,
): string {
  let seconds = Number(expires_in)
  if (!Number.isFinite(seconds) || seconds <= 0) {
    const [issued, expires] = [jwtIatSeconds(access_token), jwtExpSeconds(access_token)]
    seconds = issued !== null && expires !== null && expires > issued ? expires - issued : FALLBACK_LIFETIME_S
  }
  return new Date(now + seconds * 1000).toISOString()
}

export function sessionFrom(reply: TokenReply, user: AuthUser, now: number): StoredSession {
  return {
    access_token: reply.access_token,
    refresh_token: reply.refresh_token,
    expires_at: expiresAtFromToken(reply, now),
    user,
  }
}

/** Returns false only when the token names another user. */
export function mayBelongTo(token: string, user: AuthUser): boolean {
  const { sub } = readClaims(token)
  return sub === undefined || sub === user.id
}

export function toInfo({ user, expires_at }: StoredSession): SessionInfo {
  return { email: user.email ?? null, userId: user.id, expiresAt: expires_at }
}

export function sessionLifecycle(session: StoredSession | null, now: number): SessionLifecycle {
  if (!session) return 'signed-out'
  return Date.parse(session.expires_at) <= now ? 'expired-offline' : 'signed-in'
}
