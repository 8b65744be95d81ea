/*
 * Creates an account, then signs it in or mails a confirmation.
 */
import { Credentials } from '../../../../src/shared/backend/protocol.ts'
import { json, readJson, withKey } from '../../endpoint.ts'

export const POST = withKey(async (call, { accounts, mailbox }) => {
  const { email, password } = readJson(call, Credentials)
  const user = await accounts.signUp(email, password)
  // Only a confirmed address gets a session at once.
  if (user.email_confirmed_at) return json(accounts.startSession(user.id))
  mailbox.sendConfirmation(user)
  return json(user)
})
