/*
 * Starts or renews a session for the application, by password, refresh token or the code of a
 * provider sign-in. The query names the grant, and each grant has its own body.
 */
import { Credentials, ProviderGrant, RefreshGrant } from '../../../src/shared/backend/protocol/accounts.ts'
import { sha256 } from '../../accounts/tickets.ts'
import { json, readJson, withKey } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

export const POST = withKey(async (call, { accounts, tickets }) => {
  switch (call.url.searchParams.get('grant_type')) {
    case 'password': {
      const { email, password } = readJson(call, Credentials)
      return json(accounts.startSession((await accounts.checkPassword(email, password)).id))
    }
    case 'refresh_token':
      return json(accounts.refresh(readJson(call, RefreshGrant).refresh_token))
    case 'pkce': {
      const { auth_code, code_verifier } = readJson(call, ProviderGrant)
      const code = tickets.take('provider code', auth_code)
      // A missing code gives undefined, which never equals a hash, so it's refused like a wrong
      // verifier. The code is used up either way.
      if (code?.challenge !== sha256(code_verifier))
        throw new Refusal(
          400,
          'bad_code_verifier',
          'The code is unknown, used before, or not for this verifier',
        )
      return json(accounts.startSession(code.userId))
    }
    default:
      throw new Refusal(400, 'unsupported_grant_type', 'Unknown grant type')
  }
})
