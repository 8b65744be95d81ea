import { json, readJson, withKey } from '../../endpoint.ts'
import { Credentials } from '../../protocol.ts'

export const POST = withKey(async (call, { accounts, mailbox }) => {
  const { email, password } = readJson(call, Credentials)
  const user = await accounts.signUp(email, password)
  if (user.email_confirmed_at) return json(accounts.startSession(user.id))
  mailbox.sendConfirmation(user)
  return json(user)
})
