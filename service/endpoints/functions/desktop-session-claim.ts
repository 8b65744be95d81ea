/*
 * Exchanges a one-time hand-off token for a new session. The token names the user and carries the
 * marketing consent that goes into the reply, so the request itself never says whose session it
 * wants.
 */
import { type ClaimReply, ClaimRequest } from '../../../src/shared/backend/protocol/attribution.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/** Gives the application the session of a user who signed in on the web site. */
export const POST = withKey((call, { accounts, records, tickets }) => {
  const { token, attribution } = readJson(call, ClaimRequest)
  // The token is taken before the session starts, so an unknown one ends here with 410.
  const handOff = tickets.take('hand-off', token)
  if (!handOff) throw new Refusal(410, 'unknown_token', 'The hand-off is unknown, used before or too old.')
  const { access_token, refresh_token, expires_at, user } = accounts.startSession(handOff.userId)
  // The claim is recorded only when the request brings an attribution.
  if (attribution)
    records.keep({ kind: 'backend event', name: 'session_claimed', person: user.id, body: { attribution } })
  const reply: ClaimReply = {
    access_token,
    refresh_token,
    expires_at,
    user: { id: user.id, email: user.email },
    marketing_consent: handOff.marketingConsent,
  }
  return json(reply)
})
