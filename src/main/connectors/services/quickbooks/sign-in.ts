import { ConnectorAuthError } from '../../contract/errors.ts'
import type { SignedIn, SignIn, SignInRequest } from '../../contract/sign-in.ts'

/** The user chooses a company while signing in, and only the redirect back tells which. It is kept as the resource. */
export async function signInQuickBooks(request: SignInRequest, usual: SignIn): Promise<SignedIn> {
  let company = ''
  const signedIn = await usual({
    ...request,
    async openCallback(options) {
      const callback = await request.openCallback(options)
      return {
        redirectUri: callback.redirectUri,
        expect: (state) => callback.expect(state),
        async wait(timeoutMs) {
          const query = await callback.wait(timeoutMs)
          company = query.get('realmId') ?? ''
          return query
        },
        close: () => callback.close(),
      }
    },
  })
  if (!/^\d{1,40}$/.test(company))
    throw new ConnectorAuthError('QuickBooks did not say which company to read.', 'token')
  return { ...signedIn, connection: { ...signedIn.connection, resource: company } }
}
