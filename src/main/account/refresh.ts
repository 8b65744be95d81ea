import type { RefreshGrant } from '../../shared/backend/protocol/accounts.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { postOAuthToken, refusalText } from './oauth.ts'
import { expiresAtFromToken, readJson, readTokenReply, type StoredSession } from './session.ts'

const REFRESH_TIMEOUT_MS = 10_000
/** Request timeout, too early and too many requests. */
const PASSING_STATUSES = [408, 425, 429]

/** The session has ended. After any other refresh failure it may still be valid. */
export class RefreshRefused extends Error {}

interface RefreshDeps {
  config: DesktopConfig
  /** Posts JSON to a path of the auth service. */
  post(path: string, body: RefreshGrant, timeoutMs: number): Promise<Response>
  now(): number
}

/** Refreshes the session, which uses up its refresh token. */
export async function refreshSession(
  session: StoredSession,
  { config, post, now }: RefreshDeps,
): Promise<StoredSession> {
  const { refresh_token, flow } = session
  if (!refresh_token) throw new RefreshRefused('No refresh token available')
  const response = await (flow === 'gotrue'
    ? post('token?grant_type=refresh_token', { refresh_token }, REFRESH_TIMEOUT_MS)
    : postOAuthToken(config, { grant_type: 'refresh_token', refresh_token }, REFRESH_TIMEOUT_MS))
  const { ok, status } = response
  const body = await readJson(response)
  // A proxy or a network's sign-in page may refuse the request too, but not in JSON.
  if (status >= 500 || PASSING_STATUSES.includes(status) || (!ok && !body))
    throw new Error(`auth server ${status}`)
  if (!ok)
    throw new RefreshRefused(
      flow === 'gotrue'
        ? `refresh-failed HTTP ${status}`
        : refusalText(body, ['error_description'], 'Token refresh failed'),
    )
  const reply = readTokenReply(body)
  return {
    ...session,
    access_token: reply.access_token,
    refresh_token: reply.refresh_token || refresh_token,
    expires_at: expiresAtFromToken(reply, now()),
    user: reply.user ?? session.user,
  }
}
