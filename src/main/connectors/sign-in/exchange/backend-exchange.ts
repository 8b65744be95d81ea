/*
 * Sends codes and refresh tokens to a backend function, which trades them for tokens at the
 * service. `requireExchange` is the check before a sign-in starts, and `jarnEdgeTokenExchange`
 * makes the object that it checks and that later does the exchange. That object remembers whether
 * the backend has the function, in a closure shared by `available` and `exchange`: a probe fills
 * it, and a 404 during an exchange overwrites it. Failures become `ConnectorAuthError` with a text
 * for the user, or `ReauthRequired` when the refresh token no longer works.
 */
import type { TokenExchangeRequest } from '../../../../shared/backend/protocol/token-exchange.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { discard, type EdgeClientDeps, fetchAuthed } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { edgeEndpoint } from '../../../config/function-address.ts'
import { ConnectorAuthError, ReauthRequired } from '../../contract/errors.ts'
import type { TokenExchange } from '../../contract/sign-in.ts'

/**
 * A missing function is remembered for ten minutes, a failed probe for just 30 seconds, since a
 * network fault may pass quickly.
 */
export const EDGE_PROBE_MISS_TTL_MS = 10 * 60_000
export const EDGE_PROBE_ERROR_TTL_MS = 30_000
const EXCHANGE_FUNCTION = 'desktop-oauth-exchange'
const PROBE_TIMEOUT_MS = 3000
const EXCHANGE_TIMEOUT_MS = 20_000
const MAX_BYTES = 1_000_000
/** The backend answers so for a function that it lacks. */
const MISSING = 404

const authError = (message: string, code: 'unsupported' | 'token') => new ConnectorAuthError(message, code)
const signedOut = () => authError('Sign in to Jarn to connect this service.', 'unsupported')
const notReady = () => authError("This service's sign-in isn't ready in Jarn yet.", 'unsupported')

/** Throws unless codes can be exchanged now. Without this check the user would sign in to the service for nothing. */
export async function requireExchange(exchange: TokenExchange | undefined): Promise<TokenExchange> {
  // The user comes first: without one, the advice is to sign in to Jarn, whether or not the
  // function exists.
  if (!exchange || !(await exchange.signedIn())) throw signedOut()
  if (!(await exchange.available())) throw notReady()
  return exchange
}

/** Exchanges codes and refresh tokens through the backend, for services whose client secret only it holds. */
export function jarnEdgeTokenExchange(backend: EdgeClientDeps): TokenExchange {
  const { supabaseUrl, supabaseAnonKey, fetchImpl = fetch, now = Date.now } = backend
  // `redirect` stands after `init` so that no caller can override it. A redirect then fails
  // instead of carrying the code or token to another address.
  const send: typeof fetch = (address, init) => fetchImpl(address, { ...init, redirect: 'error' })
  let answer: { ready: boolean; until: number } | undefined
  let probing: Promise<boolean> | undefined

  const endpoint = () => edgeEndpoint(supabaseUrl, EXCHANGE_FUNCTION)
  const keep = (ready: boolean, ttlMs: number) => {
    answer = { ready, until: now() + ttlMs }
    return ready
  }

  async function probe(address: string): Promise<boolean> {
    try {
      const response = await send(address, {
        headers: { Accept: 'application/json', apikey: supabaseAnonKey },
        signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
      })
      discard(response)
      // Any status but 404 shows that the function exists, even a refusal, as the probe carries no
      // user token. That answer has no end time and holds until an exchange meets a 404.
      return response.status === MISSING ? keep(false, EDGE_PROBE_MISS_TTL_MS) : keep(true, Infinity)
    } catch {
      return keep(false, EDGE_PROBE_ERROR_TTL_MS)
    }
  }

  // A failure to get the token counts as having no user, so `signedIn` gives false instead of
  // throwing.
  const userToken = () => backend.getAccessToken().catch(() => null)

  async function exchange(request: TokenExchangeRequest): Promise<unknown> {
    const address = endpoint()
    if (!address || !(await userToken())) throw signedOut()
    // Passing `send` as `fetchImpl` keeps the redirect rule for these requests too. Network faults
    // and timeouts become null and get their own message below.
    const response = await fetchAuthed({ ...backend, fetchImpl: send }, address, {
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      body: JSON.stringify(request),
      signal: AbortSignal.timeout(EXCHANGE_TIMEOUT_MS),
    }).catch(() => null)
    if (!response) throw authError('Could not reach Jarn to finish the sign-in.', 'token')

    const { status } = response
    // An unreadable body becomes null, so the status can still choose the error.
    const body = await readJsonObject(response, MAX_BYTES).catch(() => null)
    // A 401 here is about the Jarn session, so it is handled before the body is looked at.
    if (status === 401) throw signedOut()
    const token = asObject(body?.token)
    // The status, the `ok` flag and the token object must all agree. A 200 with `ok` false falls
    // through to the errors.
    if (response.ok && body?.ok === true && token) return token
    // Only a refresh can lead to `ReauthRequired`. A code has no earlier sign-in to renew, so it
    // ends in the general message.
    if (request.grant_type === 'refresh_token' && body?.error === 'reauth') throw new ReauthRequired()
    if (status === 429) throw authError('Too many sign-in attempts. Try again in a few minutes.', 'token')
    if (status === MISSING) keep(false, EDGE_PROBE_MISS_TTL_MS)
    if (status === MISSING || body?.error === 'not_configured') throw notReady()
    throw authError('The sign-in server did not issue a token.', 'token')
  }

  return {
    signedIn: async () => Boolean(endpoint() && (await userToken())),
    async available() {
      const address = endpoint()
      if (!address) return false
      // The end time itself no longer counts: a miss stored at 0 with 600,000 ms is asked again at
      // 600,000.
      if (answer && answer.until > now()) return answer.ready
      // Calls that arrive during a probe wait for the same one. It is cleared when it settles, or
      // later calls would get its old result after the remembered answer has run out.
      probing ??= probe(address).finally(() => {
        probing = undefined
      })
      return probing
    },
    exchange,
  }
}
