/*
 * Signs a user in to Microsoft with the authorization code flow and gathers what the new
 * connection has to keep. The client id and scopes are settled first, so an entry that can't
 * connect fails before a callback or a browser is opened. Then `authorize` runs the flow, with
 * `redeem` trading the code for tokens at the fixed token endpoint. The new access token is used
 * once to look up a name for the account, and a failed lookup doesn't undo the sign-in.
 */
import { registeredClientId } from '../../../../shared/replies/client-id.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { definedFields } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import type { SignedIn, SignInRequest } from '../../contract/sign-in.ts'
import { authorize } from '../../sign-in/authorize.ts'
import { tokenRequest } from '../../sign-in/tokens/token-request.ts'
import { allowedScopes, grantedScopes } from './scopes.ts'

/** For work, school and personal accounts. */
const IDENTITY_PLATFORM = 'https://login.microsoftonline.com/common/oauth2/v2.0'
const SERVER = {
  issuer: 'https://login.microsoftonline.com/common/v2.0',
  authorization_endpoint: `${IDENTITY_PLATFORM}/authorize`,
  token_endpoint: `${IDENTITY_PLATFORM}/token`,
  code_challenge_methods_supported: ['S256'],
}
const ACCOUNT_TIMEOUT_MS = 5000
const MAX_ACCOUNT_BYTES = 100_000
const MAX_ACCOUNT_CHARS = 80

/** Returns the account's mail address or name, or undefined when it can't be read. */
export async function microsoftAccount(
  send: typeof fetch,
  base: string,
  token: string,
): Promise<string | undefined> {
  try {
    const address = `${trimEndChars(base, '/')}/me?$select=displayName,mail,userPrincipalName`
    // A redirect makes the request fail, so the token isn't carried on to another address. The
    // catch below turns that, like a timeout, into undefined.
    const response = await send(address, {
      headers: { Authorization: `Bearer ${token}`, Accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(ACCOUNT_TIMEOUT_MS),
    })
    const me = await readJsonObject(response, MAX_ACCOUNT_BYTES)
    if (!response.ok || !me) return undefined
    const names = [me.mail, me.userPrincipalName, me.displayName]
    // The order is the preference: mail, then sign-in name, then display name. An empty mail falls
    // through to the next, and undefined is left when all three are empty.
    return names.map((name) => trimmedText(name, MAX_ACCOUNT_CHARS)).find(Boolean)
  } catch {
    return undefined
  }
}

/** Signs in to Microsoft, which publishes no description of its sign-in that the usual way could read. */
export async function signInMicrosoft(request: SignInRequest): Promise<SignedIn> {
  const { entry, endpoint, readOnly, openBrowser, openCallback, onMode, signal, fetch: send } = request
  const clientId = registeredClientId(entry)
  const { read = [], write = [] } = entry.scopeSets ?? {}
  // Scopes named in the request win. Otherwise a read-only connection asks for `read` alone, and a
  // full one for `read` followed by `write`.
  const scopes = allowedScopes(request.scopes ?? (readOnly ? read : [...read, ...write]))
  if (!clientId || scopes.length === 0)
    throw new ConnectorAuthError(`${entry.name} can't be connected from Jarn yet.`, 'unsupported')
  onMode('registered')

  // Opened outside the try, because there is nothing to close when opening itself fails. From here
  // on the finally closes it on success and on failure.
  const callback = await openCallback()
  try {
    const tokens = await authorize({
      send,
      server: SERVER,
      client: { clientId },
      scopes,
      openBrowser,
      signal,
      now: Date.now,
      // Its registration form takes the name of this computer, and not its address.
      callback: {
        redirectUri: callback.redirectUri.replace('//127.0.0.1', '//localhost'),
        expect: (state) => callback.expect(state),
        wait: (timeoutMs) => callback.wait(timeoutMs),
        close: () => callback.close(),
      },
      extra: { response_mode: 'query', prompt: 'select_account' },
      service: 'Microsoft',
      redeem: (code, redirectUri, verifier) =>
        tokenRequest(
          send,
          SERVER.token_endpoint,
          {
            client_id: clientId,
            grant_type: 'authorization_code',
            code,
            redirect_uri: redirectUri,
            code_verifier: verifier,
            scope: scopes.join(' '),
          },
          Date.now,
          'Microsoft',
        ),
    })
    // `account` is awaited inside the try, so the callback stays open until the lookup ends, at
    // most about five seconds later.
    return {
      tokens,
      connection: definedFields({
        authMode: 'registered' as const,
        clientId,
        issuer: SERVER.issuer,
        tokenEndpoint: SERVER.token_endpoint,
        scopes: grantedScopes(scopes, tokens.scope),
        account: await microsoftAccount(send, endpoint, tokens.accessToken),
      }),
    }
  } finally {
    callback.close()
  }
}
