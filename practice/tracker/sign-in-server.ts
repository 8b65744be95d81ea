import type { IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { type Adapter, Provider } from 'oidc-provider'
import { html, page } from '../../service/http/page.ts'

export const SCOPES = ['read', 'write']
const ACCOUNT = 'ann'

export interface SignInServerOptions {
  tokenTtlSeconds?: number
  /** Shows a page on which the user allows or refuses the access. Without it the user agrees to everything. */
  asksUser?: boolean
  /** Where clients, grants and tokens are kept. Default: in memory. */
  adapter?: (name: string) => Adapter
}

const consentPage = (client: string) =>
  page(
    'Sign in',
    html`<form class="card" method="post">
      <h1>Connect ${client}?</h1>
      <p>You are signed in as ${ACCOUNT}. ${client} asks to read and change your issues.</p>
      <button class="main" name="answer" value="allow">Allow</button>
      <button name="answer" value="cancel">Cancel</button>
    </form>`,
  )

/**
 * A sign-in server that registers clients by itself. It gives a refresh token only for "offline_access", which it
 * ignores without `prompt=consent`.
 */
export function createSignInServer(issuer: string, options: SignInServerOptions = {}) {
  const { tokenTtlSeconds = 3600, asksUser = false, adapter } = options
  const provider = new Provider(issuer, {
    ...(adapter && { adapter }),
    scopes: ['openid', 'offline_access', ...SCOPES],
    cookies: { keys: ['test'] },
    pkce: { required: () => true },
    rotateRefreshToken: true,
    interactions: { url: (_ctx, { uid }) => `/interaction/${uid}` },
    findAccount: async (_ctx, id) => ({ accountId: id, claims: async () => ({ sub: id }) }),
    features: {
      devInteractions: { enabled: false },
      registration: { enabled: true },
      revocation: { enabled: true },
      resourceIndicators: {
        enabled: true,
        useGrantedResource: () => true,
        getResourceServerInfo: (_ctx, resource) => ({
          scope: SCOPES.join(' '),
          audience: resource,
          accessTokenFormat: 'opaque',
          accessTokenTTL: tokenTtlSeconds,
        }),
      },
    },
  })
  // A test's `fetch` stands for a proxy that ends the https connection.
  provider.proxy = true

  async function interact(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { params } = await provider.interactionDetails(request, response)
    const clientId = String(params.client_id)
    if (asksUser && request.method !== 'POST') {
      const client = await provider.Client.find(clientId)
      const { headers, body } = consentPage(client?.clientName ?? 'An application')
      response.writeHead(200, headers).end(body)
      return
    }
    if (asksUser && new URLSearchParams(await text(request)).get('answer') !== 'allow') {
      await provider.interactionFinished(request, response, { error: 'access_denied' })
      return
    }
    const grant = new provider.Grant({ accountId: ACCOUNT, clientId })
    grant.addOIDCScope(['openid', 'offline_access', ...SCOPES].join(' '))
    if (params.resource) grant.addResourceScope(String(params.resource), SCOPES.join(' '))
    await provider.interactionFinished(request, response, {
      login: { accountId: ACCOUNT },
      consent: { grantId: await grant.save() },
    })
  }

  const callback = provider.callback()
  return {
    handle(request: IncomingMessage, response: ServerResponse): void {
      if (!request.url?.startsWith('/interaction/')) return void callback(request, response)
      interact(request, response).catch((error) => response.writeHead(500).end(String(error)))
    },
    /** The scopes of a valid access token, or undefined. */
    async scopesOf(token: string): Promise<string[] | undefined> {
      const found = await provider.AccessToken.find(token)
      return found?.isExpired === false ? String(found.scope ?? '').split(' ') : undefined
    },
  }
}
