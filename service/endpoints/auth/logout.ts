/*
 * Ends the session that the request came with and answers without a body.
 */
import { signedIn } from '../../http/endpoint.ts'

export const POST = signedIn(({ session }, { accounts }) => {
  accounts.endSession(session.id)
  return { status: 204 }
})
