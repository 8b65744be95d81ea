/*
 * Checks the practice tracker from the outside, as a client would meet it. `signIn` walks through
 * discovery, registration, authorization and the token exchange by hand, and the test then uses
 * the token with the MCP client. Requests to the tracker go through `tracker.fetch`, because its
 * https names exist only there. One tracker serves the whole file and is closed at the end.
 */
import { createHash, randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { afterAll, expect, it } from 'vitest'
import { startTracker } from './tracker.testing.ts'

const tracker = await startTracker()
afterAll(() => tracker.close())

/** Signs in by the published protocol, without any code of the application. */
async function signIn(): Promise<string> {
  const received = Promise.withResolvers<URLSearchParams>()
  const receiver = createServer((request, response) => {
    response.end()
    received.resolve(new URL(request.url!, 'http://127.0.0.1').searchParams)
  })
  // The receiver must be listening before the client registers, since the redirect address
  // contains its port.
  await new Promise<void>((resolve) => receiver.listen(0, '127.0.0.1', resolve))
  const redirect = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}/callback`
  const server = await (await tracker.fetch(`${tracker.issuer}/.well-known/openid-configuration`)).json()
  const registered = await tracker.fetch(server.registration_endpoint, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({
      application_type: 'native',
      redirect_uris: [redirect],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    }),
  })
  const { client_id } = await registered.json()
  // 32 random bytes give 43 characters in base64url, the shortest verifier that PKCE allows. Only
  // its hash goes into the authorization address; the verifier itself follows with the code.
  const verifier = randomBytes(32).toString('base64url')
  const address = new URL(server.authorization_endpoint)
  address.search = String(
    new URLSearchParams({
      client_id,
      response_type: 'code',
      redirect_uri: redirect,
      resource: tracker.endpoint,
      state: 's',
      code_challenge_method: 'S256',
      scope: 'read write offline_access',
      prompt: 'consent',
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    }),
  )
  // Follows the redirects up to the receiver above, so the code has arrived by the time this
  // returns.
  await tracker.openBrowser(address.href)
  const code = (await received.promise).get('code')!
  receiver.close()
  // The redirect address and the verifier must belong to the same authorization request as the
  // code, or the exchange is refused.
  const tokens = await tracker.fetch(server.token_endpoint, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'authorization_code',
      client_id,
      redirect_uri: redirect,
      resource: tracker.endpoint,
      code,
      code_verifier: verifier,
    }),
  })
  const { access_token, refresh_token } = await tokens.json()
  expect(refresh_token).toBeTruthy()
  return access_token
}

it('lets a client sign in and call its tools, until its token expires', async () => {
  // A call without a token must be refused with a pointer to the resource metadata, from which an
  // MCP client learns where to sign in.
  const challenge = await tracker.fetch(tracker.endpoint, { method: 'POST', body: '{}' })
  expect([challenge.status, challenge.headers.get('www-authenticate')]).toEqual([
    401,
    expect.stringContaining('resource_metadata='),
  ])
  const token = await signIn()
  const client = new Client({ name: 'Jarn', version: '1.0.0' })
  // The transport gets a fixed token and no sign-in provider, so it cannot renew the token by
  // itself.
  const transport = new StreamableHTTPClientTransport(new URL(tracker.endpoint), {
    fetch: (address, init) => {
      const headers = new Headers(init?.headers)
      headers.set('Authorization', `Bearer ${token}`)
      return tracker.fetch(address, { ...init, headers })
    },
  })
  await client.connect(transport as Parameters<Client['connect']>[0])
  const { tools } = await client.listTools()
  expect(tools.map(({ name }) => name)).toContain('save_issue')
  await client.callTool({ name: 'save_issue', arguments: { title: 'New' } })
  // Looks at the tracker's own issues instead of the tool's reply, to show that the call took
  // effect.
  expect(tracker.issues.at(-1)).toMatchObject({ id: 'T-4', title: 'New' })
  // The same client worked a moment ago, so the failure below comes from the expired token.
  tracker.expireTokens()
  await expect(client.listTools()).rejects.toThrow()
  await client.close()
})
