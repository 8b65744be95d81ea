/*
 * Tests the exchange through the backend in two ways. The first group runs a local HTTP server as
 * the service's token endpoint and the practice backend between it and the client, so a request
 * passes through both hops. `answer` sets what the token endpoint replies and `asked` keeps what
 * it last received. These are shared by the tests of the group, so each test sets the one it
 * relies on before it calls. The last test replaces `fetch` and the clock, to follow how long the
 * client remembers whether the backend has the function.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, describe, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../../../practice/service/service.testing.ts'
import { EDGE_PROBE_MISS_TTL_MS, jarnEdgeTokenExchange } from './backend-exchange.ts'
import { edgeRedeemCode, edgeRefresh } from './exchanged-tokens.ts'

const previous = { accessToken: 'old', tokenType: 'Bearer', refreshToken: 'r', scope: 'read' } as const
const REFRESH = { provider: 'notes', clientId: 'jarn', refreshToken: 'r', previous }
const CODE = {
  provider: 'notes',
  clientId: 'jarn',
  code: 'c',
  verifier: 'v',
  redirectUri: 'http://127.0.0.1:1/callback',
}

// The group's callback is async because the token endpoint must be listening before its port can
// go into the backend's settings.
describe('with a client secret in the backend', async () => {
  let answer = { status: 200, body: {} }
  let asked: unknown
  const provider = createServer(async (request, response) => {
    // Records the client's credentials and the decoded form, so a test can compare the whole
    // request at once.
    asked = [request.headers.authorization, Object.fromEntries(new URLSearchParams(await text(request)))]
    response.writeHead(answer.status).end(JSON.stringify(answer.body))
  })
  await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
  afterAll(() => void provider.close())
  const tokenUrl = `http://127.0.0.1:${(provider.address() as AddressInfo).port}/token`
  // The colon in the secret is deliberate: it separates name and secret in Basic credentials, so
  // it has to arrive encoded as `s%3A1`.
  const service = serviceForTests({
    exchange: new Map([['notes', { id: 'jarn', secret: 's:1', tokenUrl }]]),
  })
  const exchangeWith = (
    getAccessToken: () => Promise<string | null>,
    refresh?: () => Promise<string | null>,
  ) =>
    jarnEdgeTokenExchange({
      supabaseUrl: `http://127.0.0.1:${service.port}`,
      supabaseAnonKey: 'jarn-local-public-key',
      getAccessToken,
      ...(refresh && { refresh }),
    })

  // The session `ended` is not accepted by the backend, so the exchange succeeds just because
  // `refresh` supplies a valid one.
  it('redeems a code and refreshes, also with a renewed session', async () => {
    answer = { status: 200, body: { access_token: 'a', token_type: 'bearer' } }
    const refresh = vi.fn(service.token)
    const exchange = exchangeWith(async () => 'ended', refresh)
    expect([await exchange.signedIn(), await exchange.available()]).toEqual([true, true])
    expect(await edgeRedeemCode(exchange, CODE, Date.now)).toEqual({ accessToken: 'a', tokenType: 'Bearer' })
    expect(refresh).toHaveBeenCalledOnce()
    expect(asked).toEqual([
      `Basic ${Buffer.from('jarn:s%3A1').toString('base64')}`,
      { grant_type: 'authorization_code', code: 'c', code_verifier: 'v', redirect_uri: CODE.redirectUri },
    ])
    // The reply has no refresh token and no scope, so both must carry over from the previous
    // tokens.
    expect(await edgeRefresh(exchange, REFRESH, Date.now)).toEqual({ ...previous, accessToken: 'a' })
  })

  // The same `invalid_grant` asks for a new sign-in on a refresh, but is a plain failure for a
  // code. The 401 row shows that a refusal of Jarn's client by the service must not be reported as
  // an ended Jarn session.
  it.each([
    ['Sign in to this service again.', 400, 'invalid_grant', edgeRefresh],
    ['did not issue a token', 400, 'invalid_grant', edgeRedeemCode],
    ['Too many sign-in attempts', 429, 'slow_down', edgeRefresh],
    ['did not issue a token', 401, 'invalid_client', edgeRefresh],
  ])('says "%s" after a %i with %s', async (message, status, error, send) => {
    answer = { status, body: { error } }
    // The merged object has the fields of both kinds of request, so one call fits either function.
    await expect(send(exchangeWith(service.token), { ...CODE, ...REFRESH }, Date.now)).rejects.toThrow(
      message,
    )
    // The client secret must not reach the backend's log, even when the exchange fails.
    expect(service.log.join()).not.toContain('s:1')
  })

  it('sends nothing to the service for an unknown client or without a user', async () => {
    asked = undefined
    const unknown = edgeRefresh(exchangeWith(service.token), { ...REFRESH, clientId: 'other' }, Date.now)
    await expect(unknown).rejects.toThrow("isn't ready in Jarn yet")
    const signedOut = exchangeWith(async () => null)
    // The probe needs no user, so the function is reported as available while nobody is signed in.
    expect([await signedOut.signedIn(), await signedOut.available()]).toEqual([false, true])
    await expect(edgeRefresh(signedOut, REFRESH, Date.now)).rejects.toThrow('Sign in to Jarn')
    // Here no `refresh` is given, so the refused session can't be renewed and the user is asked to
    // sign in.
    await expect(
      edgeRefresh(
        exchangeWith(async () => 'ended'),
        REFRESH,
        Date.now,
      ),
    ).rejects.toThrow('Sign in to Jarn')
    expect(asked).toBeUndefined()
  })
})

it('asks a backend without the function again after a while, and only once at a time', async () => {
  let [time, status] = [0, 404]
  const fetchImpl = vi.fn<typeof fetch>(async () => new Response('{}', { status }))
  const exchange = jarnEdgeTokenExchange({
    supabaseUrl: 'http://127.0.0.1:1',
    supabaseAnonKey: 'key',
    fetchImpl,
    now: () => time,
    getAccessToken: async () => 'user',
  })
  // Both calls start before the first probe has ended, and must share it.
  expect(await Promise.all([exchange.available(), exchange.available()])).toEqual([false, false])
  // The function now exists, but the clock still stands at 0, so the remembered miss answers
  // without a request.
  status = 200
  expect(await exchange.available()).toBe(false)
  expect(fetchImpl).toHaveBeenCalledOnce()
  // A miss stored at 0 is valid while the clock is below the limit, so exactly at the limit the
  // backend is asked again.
  time = EDGE_PROBE_MISS_TTL_MS
  expect(await exchange.available()).toBe(true)
  // A found function is remembered without limit. The 404 of a real exchange has to replace that
  // answer, which the last line checks.
  status = 404
  await expect(edgeRefresh(exchange, REFRESH, () => 0)).rejects.toThrow("isn't ready in Jarn yet")
  expect(await exchange.available()).toBe(false)
})
