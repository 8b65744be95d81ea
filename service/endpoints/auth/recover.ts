import { type RecoverReply, RecoverRequest } from '../../../src/shared/backend/protocol/accounts.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

/** The reply never reveals whether the address has an account. */
export const POST = withKey((call, { accounts, mail }) => {
  const reply: RecoverReply = mail.resetsInBrowser() ? { in_browser: true } : {}
  const user = accounts.find(readJson(call, RecoverRequest).email)
  if (user) mail.sendPasswordReset(user)
  return json(reply)
})
