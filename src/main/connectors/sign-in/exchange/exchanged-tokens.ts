/*
 * Turns a code or a refresh token into a token set by way of a `TokenExchange`. Both functions
 * rename their fields to those of the request, wait for the reply and read it with
 * `tokenResponse`. A refresh also merges the result with the previous tokens. Errors of the
 * exchange pass through unchanged.
 */
import { asObject } from '../../../../shared/util/json.ts'
import type { TokenExchange } from '../../contract/sign-in.ts'
import type { ConnectorTokenSet } from '../../contract/token-store.ts'
import { renewedTokens, tokenResponse } from '../tokens/token-reply.ts'

export async function edgeRedeemCode(
  exchange: TokenExchange,
  {
    provider,
    clientId,
    code,
    redirectUri,
    verifier,
  }: { provider: string; clientId: string; code: string; redirectUri: string; verifier: string },
  now: () => number,
): Promise<ConnectorTokenSet> {
  const reply = await exchange.exchange({
    provider,
    grant_type: 'authorization_code',
    client_id: clientId,
    code,
    redirect_uri: redirectUri,
    code_verifier: verifier,
  })
  // The clock is read after the reply has arrived, so the waiting time is not counted. A reply
  // that isn't an object is read as an empty one.
  return tokenResponse(asObject(reply) ?? {}, now())
}

export async function edgeRefresh(
  exchange: TokenExchange,
  {
    provider,
    clientId,
    refreshToken,
    previous,
  }: { provider: string; clientId: string; refreshToken: string; previous: ConnectorTokenSet },
  now: () => number,
): Promise<ConnectorTokenSet> {
  const reply = await exchange.exchange({
    provider,
    grant_type: 'refresh_token',
    client_id: clientId,
    refresh_token: refreshToken,
  })
  // A service may leave out what hasn't changed. If the reply has just a new access token, the old
  // refresh token and scope are kept.
  return renewedTokens(tokenResponse(asObject(reply) ?? {}, now()), previous)
}
