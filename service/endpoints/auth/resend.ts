import { ResendRequest } from '../../../src/shared/backend/protocol/accounts.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

/** The reply never reveals whether the address has an account. */
export const POST = withKey((call, { accounts, mail }) => {
  const user = accounts.find(readJson(call, ResendRequest).email)
  if (user && !user.email_confirmed_at) mail.sendConfirmation(user)
  return json({})
})
