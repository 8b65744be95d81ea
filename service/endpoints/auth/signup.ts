/*
 * Creates an account and starts a session if its address is already confirmed; otherwise mails a
 * confirmation and returns the user.
 */
import { Credentials } from '../../../src/shared/backend/protocol/accounts.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'

export const POST = withKey(async (call, { accounts, mail }) => {
  const { email, password } = readJson(call, Credentials)
  const user = await accounts.signUp(email, password)
  if (user.email_confirmed_at) return json(accounts.startSession(user.id))
  mail.sendConfirmation(user)
  return json(user)
})
