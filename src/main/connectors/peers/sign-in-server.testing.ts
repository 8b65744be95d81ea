/*
 * Builds an OpenID provider that signs in one fixed account without showing a page. A client's
 * authorization request is redirected to an interaction address, which `handle` passes to `agree`.
 * That finishes the login and consent and sends the client back to the provider, which answers all
 * other requests itself.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Provider } from 'oidc-provider'

export const SCOPES = ['read', 'write']
const ACCOUNT = 'ann'

/** The sign-in server of the test tracker: it registers clients by itself, and its user agrees to everything. */
export function createSignInServer(issuer: string, { tokenTtlSeconds = 3600 } = {}) {
  const provider = new Provider(issuer, {
    scopes: ['openid', 'offline_access', ...SCOPES],
    cookies: { keys: ['test'] },
    pkce: { required: () => true },
    // Says yes without looking at the client or at the scopes it asked for.
    issueRefreshToken: async () => true,
    rotateRefreshToken: true,
    interactions: { url: (_ctx, { uid }) => `/interaction/${uid}` },
    // Accepts any id as an account, so no accounts need to be stored.
    findAccount: async (_ctx, id) => ({ accountId: id, claims: async () => ({ sub: id }) }),
    features: {
      devInteractions: { enabled: false },
      registration: { enabled: true },
      revocation: { enabled: true },
      resourceIndicators: {
        enabled: true,
        useGrantedResource: () => true,
        // Opaque tokens are kept by the provider, which lets `scopesOf` look them up. A short
        // lifetime can be set to test expiry.
        getResourceServerInfo: (_ctx, resource) => ({
          scope: SCOPES.join(' '),
          audience: resource,
          accessTokenFormat: 'opaque',
          accessTokenTTL: tokenTtlSeconds,
        }),
      },
    },
  })
  // The test's `fetch` stands for a proxy that ends the https connection.
  provider.proxy = true

  async function agree(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { params } = await provider.interactionDetails(request, response)
    const grant = new provider.Grant({ accountId: ACCOUNT, clientId: String(params.client_id) })
    grant.addOIDCScope(['openid', 'offline_access', ...SCOPES].join(' '))
    // The provider keeps the scopes of a resource apart from the OpenID ones, so they are granted
    // a second time for the resource.
    if (params.resource) grant.addResourceScope(String(params.resource), SCOPES.join(' '))
    await provider.interactionFinished(request, response, {
      login: { accountId: ACCOUNT },
      consent: { grantId: await grant.save() },
    })
  }

  const callback = provider.callback()
  return {
    handle(request: IncomingMessage, response: ServerResponse): void {
      // The prefix must match the address built in `interactions` above, or `agree` would not be
      // reached.
      if (!request.url?.startsWith('/interaction/')) return void callback(request, response)
      agree(request, response).catch((error) => response.writeHead(500).end(String(error)))
    },
    /** The scopes of a valid access token, or undefined. */
    async scopesOf(token: string): Promise<string[] | undefined> {
      // Unknown and expired tokens both end as undefined.
      const found = await provider.AccessToken.find(token)
      return found?.isExpired === false ? String(found.scope ?? '').split(' ') : undefined
    },
  }
}
