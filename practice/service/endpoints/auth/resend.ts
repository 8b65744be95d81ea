import { ResendRequest } from '../../../../src/shared/backend/protocol.ts'
import { json, readJson, withKey } from '../../endpoint.ts'

/** The reply never tells whether the address has an account. */
export const POST = withKey((call, { accounts, mailbox }) => {
  const user = accounts.find(readJson(call, ResendRequest).email)
  if (user && !user.email_confirmed_at) mailbox.sendConfirmation(user)
  return json({})
})
