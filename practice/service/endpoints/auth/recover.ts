import { RecoverRequest } from '../../../../src/shared/backend/protocol.ts'
import { json, readJson, withKey } from '../../endpoint.ts'

/** The reply never tells whether the address has an account. */
export const POST = withKey((call, { accounts, mailbox }) => {
  const user = accounts.find(readJson(call, RecoverRequest).email)
  if (user) mailbox.sendPasswordReset(user)
  return json({})
})
