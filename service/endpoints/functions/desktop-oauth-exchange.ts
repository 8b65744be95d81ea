/*
 * Exchanges a token with an outside service on behalf of a signed-in user. GET needs only the key
 * and answers 404 while no client is set, so the application can ask before it offers such a
 * service.
 */
import {
  type TokenExchangeReply,
  TokenExchangeRequest,
} from '../../../src/shared/backend/protocol/token-exchange.ts'
import { exchangeToken } from '../../exchange/exchange-token.ts'
import { json, readJson, signedIn, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/** Tells the application whether it can offer the services that need the exchange. */
export const GET = withKey((_call, { settings: { exchange } }) => {
  if (exchange.size === 0) throw new Refusal(404, 'not_configured', 'No client for an exchange is set.')
  return json({ ok: true })
})

export const POST = signedIn(async (call, service) => {
  const token = await exchangeToken(readJson(call, TokenExchangeRequest), call, service)
  return json({ ok: true, token } satisfies TokenExchangeReply)
})
