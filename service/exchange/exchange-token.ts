/*
 * Trades a code or a refresh token for tokens at the provider's token address, adding the client
 * secret that the service holds. The configured client is looked up first, then one form is
 * posted. A JSON object from a successful response is returned unchanged, and the other outcomes
 * become refusals.
 */
import type { TokenExchangeRequest } from '../../src/shared/backend/protocol/token-exchange.ts'
import { asObject } from '../../src/shared/util/json.ts'
import type { Call, Service } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'

const TIMEOUT_MS = 15_000

/** As a client authenticates by RFC 6749. */
const basicAuth = (id: string, secret: string) =>
  `Basic ${Buffer.from(`${encodeURIComponent(id)}:${encodeURIComponent(secret)}`).toString('base64')}`

/** Redeems a code or a refresh token with the client secret. Every failure is thrown as a `Refusal`. */
export async function exchangeToken(
  { provider, client_id: id, ...grant }: TokenExchangeRequest,
  { signal }: Call,
  { settings: { exchange, log } }: Service,
): Promise<object> {
  const client = exchange.get(provider)
  // An unknown provider gives undefined, which differs from the id too, so one comparison covers
  // both cases.
  if (client?.id !== id)
    throw new Refusal(503, 'not_configured', `JARN_EXCHANGE_${provider.toUpperCase()} has no such client.`)
  // Stays 0 in the log when no response arrives, as after a refused redirect.
  let status = 0
  let error: unknown
  try {
    const response = await fetch(client.tokenUrl, {
      method: 'POST',
      headers: { accept: 'application/json', authorization: basicAuth(id, client.secret) },
      body: new URLSearchParams(grant),
      // A redirect would take the secret to another host.
      redirect: 'error',
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    })
    status = response.status
    const body = asObject(await response.json())
    if (response.ok && body) return body
    error = body?.error
  } catch {
    // Only the caller's own signal counts. A timeout leaves it alone and goes on to the refusals
    // below.
    if (signal.aborted) throw new Refusal(499, 'aborted', 'The caller closed the connection.')
  }
  if (error === 'invalid_grant')
    throw new Refusal(400, 'reauth', 'The code or the refresh token is no longer valid.')
  log(`${provider} issued no token (status ${status})`)
  if (status === 429) throw new Refusal(429, 'rate_limited', `${provider} is rate limited.`)
  throw new Refusal(502, 'exchange_failed', `${provider} issued no token.`)
}
