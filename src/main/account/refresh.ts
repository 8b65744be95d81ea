import type { RefreshGrant } from '../../shared/backend/protocol/accounts.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { postOAuthToken, refusalText } from './oauth.ts'
import { expiresAtFromToken, readJson, readTokenReply, type StoredSession } from './session.ts'

const REFRESH_TIMEOUT_MS = 10_000
const TOO_MANY_REQUESTS = 429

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
  if (response.status >= 500 || response.status === TOO_MANY_REQUESTS)
    throw new Error(`auth server ${response.status}`)
  if (!response.ok)
    throw new RefreshRefused(
      flow === 'gotrue'
        ? `refresh-failed HTTP ${response.status}`
        : await refusalText(response, ['error_description'], 'Token refresh failed'),
    )
  const reply = readTokenReply(await readJson(response))
  return {
    ...session,
    access_token: reply.access_token,
    refresh_token: reply.refresh_token || refresh_token,
    expires_at: expiresAtFromToken(reply, now()),
    user: reply.user ?? session.user,
  }
}
