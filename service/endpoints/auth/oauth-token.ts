/*
 * Gives the OAuth client a session for a refresh token or for a code from the sign-in page. The
 * client is checked first in both cases, so a failed check doesn't use up a code.
 */
import { OAuthGrant } from '../../../src/shared/backend/protocol/accounts.ts'
import { sha256 } from '../../accounts/tickets.ts'
import { json, open, readForm, type Service } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/** A client with a secret sends it in the header; a client without one sends its id in the body. */
function checkClient(authorization: string | undefined, clientId: string | undefined, { settings }: Service) {
  const { oauthClientId, oauthClientSecret } = settings
  const proof = `Basic ${Buffer.from(`${oauthClientId}:${oauthClientSecret}`).toString('base64')}`
  // With a secret set only the header counts, and without one only the id in the body.
  if (oauthClientSecret ? authorization !== proof : clientId !== oauthClientId)
    throw new Refusal(401, 'invalid_client', 'Unknown client')
}

export const POST = open((call, service) => {
  const form = readForm(call, OAuthGrant)
  checkClient(call.headers.authorization, form.client_id, service)
  if (form.grant_type === 'refresh_token') return json(service.accounts.refresh(form.refresh_token))
  const code = service.tickets.take('oauth code', form.code)
  // An unknown code has no redirect and fails the first comparison. The code is used up by then,
  // so a wrong verifier or address costs the client its code.
  if (code?.redirect !== form.redirect_uri || code.challenge !== sha256(form.code_verifier))
    throw new Refusal(
      400,
      'invalid_grant',
      'The code is unknown, used before, or not for this verifier and address',
    )
  return json(service.accounts.startSession(code.userId))
})
