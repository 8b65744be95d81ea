/*
 * Signs the user in through the browser with an authorization code and PKCE. `authorize` makes the
 * secrets of one attempt, opens the address from `buildAuthorizeUrl`, waits for the redirect, and
 * exchanges its code for tokens. The redirect is checked in a fixed order, first its state, then
 * its issuer, then refusal or code, so nothing in it is used before it is known to belong to this
 * attempt. Both waits go through `untilCancelled`, so an abort ends them with a message for the
 * user.
 */
import { randomBytes } from 'node:crypto'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { generatePKCE } from '../../account/pkce.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import type { LoopbackCallback, SignInRequest } from '../contract/sign-in.ts'
import type { ConnectorTokenSet } from '../contract/token-store.ts'
import type { SignInClient } from './client/resolve-client.ts'
import { isSameIssuer, type SignInServer } from './discovery/sign-in-server.ts'
import { tokenRequest } from './tokens/token-request.ts'

export const SIGN_IN_TIMEOUT_MS = 5 * 60_000

/** A sign-in server that calls itself `metadata` in its metadata and `response` in its redirects. */
interface IssuerPair {
  metadata: string
  response: string
}

interface AuthorizePage {
  clientId: string
  redirectUri: string
  challenge: string
  state: string
  resource?: string | undefined
  scopes: readonly string[]
  /** Asks for the scopes in `user_scope` too. */
  userScopes?: boolean | undefined
  /**
   * More parameters for the address. Those with a name that `buildAuthorizeUrl` uses itself are
   * ignored.
   */
  extra?: Readonly<Record<string, string>> | undefined
}

export function buildAuthorizeUrl(server: SignInServer, page: AuthorizePage): string {
  const { clientId, redirectUri, challenge, state, resource, scopes, userScopes, extra } = page
  // Keeps a query that the server's address already has, such as `?tenant=1`.
  const url = new URL(server.authorization_endpoint)
  const scope = scopes.join(' ')
  // Lists each reserved name, also when it has no value: `extra` is compared with the names, so it
  // can't bring in a `resource` that the caller left out.
  const own: Record<string, string | undefined> = {
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    state,
    resource,
    scope,
    user_scope: userScopes ? scope : undefined,
  }
  // Leaves out what is undefined or empty. Without scopes, `scope` is an empty string and isn't
  // sent.
  for (const [name, value] of Object.entries(own)) if (value) url.searchParams.set(name, value)
  for (const [name, value] of Object.entries(extra ?? {}))
    if (!Object.hasOwn(own, name)) url.searchParams.set(name, value)
  return url.href
}

/** Throws unless the redirect comes from the server that the user was sent to. */
export function checkIssuer(query: URLSearchParams, server: SignInServer, allowed?: IssuerPair): void {
  const issuer = query.get('iss')
  // Both halves must match exactly, so the exception holds for this one server and this one other
  // name.
  const isAllowed = allowed?.metadata === server.issuer && allowed.response === issuer
  if (issuer !== null && !isSameIssuer(issuer, server.issuer) && !isAllowed)
    throw new ConnectorAuthError(
      'The sign-in response came from a different server. Jarn stopped the sign-in.',
      'iss_mismatch',
    )
  if (issuer === null && server.authorization_response_iss_parameter_supported)
    throw new ConnectorAuthError(
      'The sign-in response did not say which server sent it. Jarn stopped the sign-in.',
      'iss_mismatch',
    )
}

/** Rejects with the reason of the cancellation, in words for the user. */
export async function untilCancelled<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  try {
    return await untilAborted(work, signal)
  } catch (error) {
    // If the signal hasn't aborted, the work itself failed and its error is kept. After an abort,
    // the reason counts: a `ConnectorAuthError` is thrown as it is, and a plain `abort()` becomes
    // "Sign-in was cancelled."
    if (!signal.aborted) throw error
    throw signal.reason instanceof ConnectorAuthError
      ? signal.reason
      : new ConnectorAuthError('Sign-in was cancelled.', 'cancelled')
  }
}

function codeOf(query: URLSearchParams, service = 'The service'): string {
  // Looked at before the code, so an answer that has both counts as a refusal.
  const refusal = query.get('error')
  if (refusal !== null)
    throw new ConnectorAuthError(
      refusal === 'access_denied' ? 'Sign-in was cancelled.' : `${service} refused the sign-in.`,
      'denied',
    )
  const code = query.get('code')
  if (!code) throw new ConnectorAuthError('The sign-in response had no code.', 'token')
  return code
}

interface AuthorizeRequest
  extends Pick<AuthorizePage, 'resource' | 'scopes' | 'userScopes' | 'extra'>,
    Pick<SignInRequest, 'openBrowser' | 'signal'> {
  send: typeof fetch
  server: SignInServer
  client: Pick<SignInClient, 'clientId' | 'clientSecret'>
  /** The caller closes it. */
  callback: LoopbackCallback
  allowedIssuer?: IssuerPair | undefined
  /** The service's name, for the messages. */
  service?: string
  timeoutMs?: number
  /** Takes the place of the token endpoint. */
  redeem?: ((code: string, redirectUri: string, verifier: string) => Promise<ConnectorTokenSet>) | undefined
  now: () => number
}

/** Sends the user to the sign-in page, and exchanges the code that comes back. Throws `ConnectorAuthError`. */
export async function authorize(request: AuthorizeRequest): Promise<ConnectorTokenSet> {
  const { send, server, client, callback, openBrowser, signal, redeem, resource } = request
  const { timeoutMs = SIGN_IN_TIMEOUT_MS, now } = request
  const { redirectUri } = callback
  // Only the challenge goes into the address. The verifier stays here until the exchange, where it
  // proves that the same client asks.
  const { verifier, challenge } = generatePKCE()
  // 24 random bytes give 32 characters that need no escaping in an address.
  const state = randomBytes(24).toString('base64url')
  // Before the browser opens, so that the callback knows the state when the redirect arrives.
  callback.expect(state)
  // The spread brings in the scopes, `resource` and `extra`; the other members of the request are
  // not read there.
  const page = buildAuthorizeUrl(server, {
    ...request,
    clientId: client.clientId,
    redirectUri,
    challenge,
    state,
  })
  await untilCancelled(openBrowser(page), signal)
  const query = await untilCancelled(callback.wait(timeoutMs), signal)
  // Comes before the check for `error`, so a stray answer isn't shown as a refusal by the service.
  if (query.get('state') !== state)
    throw new ConnectorAuthError('The sign-in response did not match this request.', 'state_mismatch')
  // Has to pass before the code is sent anywhere.
  checkIssuer(query, server, request.allowedIssuer)
  const code = codeOf(query, request.service)
  if (redeem) return redeem(code, redirectUri, verifier)
  // `redirect_uri` must be the same as in the address of the page, or the server refuses the code.
  const fields = {
    grant_type: 'authorization_code',
    code,
    redirect_uri: redirectUri,
    client_id: client.clientId,
    code_verifier: verifier,
    client_secret: client.clientSecret,
    resource,
  }
  return tokenRequest(send, server.token_endpoint, fields, now)
}
