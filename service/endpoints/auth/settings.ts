/*
 * Tells the application which ways to sign in it can offer; email is always one of them.
 */
import type { AuthSettings } from '../../../src/shared/backend/protocol/accounts.ts'
import { json, withKey } from '../../http/endpoint.ts'

export const GET = withKey((_call, { settings: { providers } }) => {
  const external = { email: true, google: providers.includes('google'), apple: providers.includes('apple') }
  return json({ external } satisfies AuthSettings)
})
