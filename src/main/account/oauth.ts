/*
 * Runs the authorization code flow with PKCE against the auth service. Building the consent
 * address stores a fresh verifier, and the exchange reads it back to trade the returned code for
 * tokens. The new access token then fetches the user, and both replies form the session. The
 * stored pair is the only state that links the two halves, so an address must have been built
 * before a code can be exchanged.
 */
import type { OAuthGrant } from '../../shared/backend/protocol/accounts.ts'
import type { JsonObject } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { PKCE_KEY, type SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { generatePKCE, type PkcePair } from './pkce.ts'
import {
  type AuthUser,
  readJson,
  readTokenReply,
  readUser,
  type StoredSession,
  sessionFrom,
} from './session.ts'

/** For requests whose answer a user waits for. */
export const SIGN_IN_REQUEST_TIMEOUT_MS = 30_000

export interface OAuthDeps {
  config: DesktopConfig
  storage: Pick<SealedKeyValueStore, 'get' | 'set' | 'remove'>
}

interface Authorization {
  redirectUri: string
  scopes: string[]
  /** Returned with the code. */
  state: string
}

/** Builds the consent page's address. Each call invalidates the previous attempt. */
export async function buildAuthUrl(
  { config, storage }: OAuthDeps,
  { redirectUri, scopes, state }: Authorization,
): Promise<string> {
  const pair = generatePKCE()
  // Stored before the address is returned, so the callback cannot arrive ahead of its verifier.
  // There is one slot, which is why a new attempt replaces the earlier one.
  await storage.set(PKCE_KEY, pair)
  // Only the challenge, a hash, travels through the browser. The verifier stays in storage until
  // the token request, where the service can hash it and compare.
  const query = new URLSearchParams({
    client_id: config.oauthClientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: scopes.join(' '),
    code_challenge: pair.challenge,
    code_challenge_method: 'S256',
    state,
  })
  return `${config.supabaseUrl}/auth/v1/oauth/authorize?${query}`
}

/** A client with a secret sends it in the header; a client without one sends its id in the form. */
export function postOAuthToken(
  { supabaseUrl, oauthClientId, oauthClientSecret }: DesktopConfig,
  fields: OAuthGrant,
  timeoutMs: number,
): Promise<Response> {
  const form = new URLSearchParams(fields)
  const headers: Record<string, string> = { 'content-type': 'application/x-www-form-urlencoded' }
  if (oauthClientSecret)
    headers.authorization = `Basic ${Buffer.from(`${oauthClientId}:${oauthClientSecret}`).toString('base64')}`
  else form.append('client_id', oauthClientId)
  // The time limit also covers reading the body, so a reply that stalls halfway makes the caller's
  // read fail.
  return fetch(`${supabaseUrl}/auth/v1/oauth/token`, {
    method: 'POST',
    headers,
    body: form.toString(),
    signal: AbortSignal.timeout(timeoutMs),
  })
}

/**
 * Picks the first field with a non-empty value, in the order given. For example, { error:
 * 'invalid_grant' } with the fields error_description and error gives 'invalid_grant'. A null
 * reply, as from an unreadable body, gives the fallback.
 */
export function refusalText(reply: JsonObject | null, fields: string[], fallback: string): string {
  return String(fields.map((field) => reply?.[field]).find(Boolean) ?? fallback)
}

/**
 * The redirect address must be the one that the consent page was opened with, because OAuth has
 * the service compare them. When a step fails, this throws before the cleanup, so the stored pair
 * remains.
 */
export async function exchangeCode(
  { config, storage }: OAuthDeps,
  code: string,
  redirectUri: string,
): Promise<StoredSession> {
  const pair = (await storage.get(PKCE_KEY)) as PkcePair | undefined
  if (!pair) throw new Error('PKCE verifier not found')
  const response = await postOAuthToken(
    config,
    {
      grant_type: 'authorization_code',
      code,
      redirect_uri: redirectUri,
      code_verifier: pair.verifier,
    },
    SIGN_IN_REQUEST_TIMEOUT_MS,
  )
  if (!response.ok)
    throw new Error(
      refusalText(await readJson(response), ['error_description', 'error'], 'Token exchange failed'),
    )
  const reply = readTokenReply(await readJson(response))
  const session = sessionFrom(reply, await getUserInfo(config, reply.access_token), Date.now())
  // A newer attempt's verifier is kept.
  const kept = (await storage.get(PKCE_KEY)) as PkcePair | undefined
  // Storage is read again because the requests above take time. If the user started over
  // meanwhile, it holds another verifier, which that attempt's callback still needs. If it is
  // unchanged, it has served its purpose and goes.
  if (kept?.verifier === pair.verifier) await storage.remove(PKCE_KEY)
  return session
}

/**
 * Returns a user or throws, so a session is never built without one. The API key header is left
 * out when no key is configured.
 */
export async function getUserInfo(
  { supabaseUrl, supabaseAnonKey }: DesktopConfig,
  accessToken: string,
): Promise<AuthUser> {
  const response = await fetch(`${supabaseUrl}/auth/v1/user`, {
    headers: {
      authorization: `Bearer ${accessToken}`,
      ...(supabaseAnonKey && { apikey: supabaseAnonKey }),
    },
    signal: AbortSignal.timeout(SIGN_IN_REQUEST_TIMEOUT_MS),
  })
  const failed = 'Failed to get user info'
  // The token endpoint's errors are read from other fields than this endpoint's, hence the
  // separate list.
  if (!response.ok) throw new Error(refusalText(await readJson(response), ['msg', 'message'], failed))
  const user = readUser(await readJson(response))
  // A successful status with a body that holds no readable user counts as a failure too.
  if (!user) throw new Error(failed)
  return user
}
