/*
 * Records where the signup of the signed-in user came from. The person is taken from the session,
 * not from the body.
 */
import { SignupAttribution } from '../../../src/shared/backend/protocol/attribution.ts'
import { json, readJson, signedIn } from '../../http/endpoint.ts'

export const POST = signedIn((call, { records }) => {
  const body = readJson(call, SignupAttribution)
  records.keep({ kind: 'backend event', name: 'signup_attribution', person: call.session.user.id, body })
  return json({ ok: true })
})
