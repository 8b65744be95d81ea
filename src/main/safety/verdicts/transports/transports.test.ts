/*
 * Runs both judge transports against a fake fetch and checks what leaves the process: the address,
 * the body, the bearer tokens and the number of posts. It also covers the replies and errors that
 * come back, and how those errors are tagged. No case touches the network.
 */
import { expect, it, vi } from 'vitest'
import type { EdgeClientDeps } from '../../../backend/call-frame.ts'
import { createJudgeTransport } from './direct.ts'
import { createJudgeEdgeTransport, JUDGE_EDGE_UNCONFIGURED_MS } from './edge.ts'
import { isTransientTransportError, transportErrorTag } from './errors.ts'
import { type JudgeCallMeta, MAX_RESPONSE_BYTES } from './transport.ts'

const REQUEST = { model: 'm', state: {}, questions: {} }
/**
 * This signal is never aborted, so a call can end early through its own rules alone.
 */
const { signal } = new AbortController()

/**
 * `reply` is a function because a response body can be read once; a retry after a 401 needs a new
 * response. `changes` is spread last and so replaces the defaults.
 */
function setUp(reply: () => Response, changes: Partial<EdgeClientDeps> = {}) {
  const fetchImpl = vi.fn<typeof fetch>(async () => reply())
  const transport = createJudgeEdgeTransport({
    supabaseUrl: 'http://localhost:9',
    supabaseAnonKey: 'public',
    getAccessToken: async () => 'old',
    fetchImpl,
    ...changes,
  })
  const call = (meta: Partial<JudgeCallMeta> = {}) =>
    transport!(REQUEST, signal, { battery: 'lane', ...meta })
  // Lists the tokens in the order of the posts, which shows whether a second attempt was made and
  // with which token.
  const bearers = () =>
    fetchImpl.mock.calls.map(([, init]) => new Headers(init!.headers).get('authorization'))
  return { transport, call, fetchImpl, bearers }
}

it('posts only the metadata that is well formed', async () => {
  const { call, fetchImpl } = setUp(() => new Response(''))
  // The malformed id and the threshold of 2 are dropped without failing the call.
  expect(await call({ askId: 'not an id', thresholds: { a: 0.5, b: 2 } })).toEqual({
    status: 200,
    body: null,
  })
  const [url, init] = fetchImpl.mock.calls[0]!
  expect(url).toBe('http://localhost:9/functions/v1/desktop-judge')
  expect(JSON.parse(init!.body as string)).toEqual({
    battery: 'lane',
    thresholds: { a: 0.5 },
    request: REQUEST,
  })
})

it('sends nothing when signed out, or over plain HTTP to another host', async () => {
  const { call, fetchImpl } = setUp(() => new Response(''), { getAccessToken: async () => null })
  await expect(call()).rejects.toThrow('signed-out')
  expect(fetchImpl).not.toHaveBeenCalled()
  // A plain HTTP address on a host other than loopback gives no transport at all, so there is
  // nothing to call.
  expect(setUp(() => new Response(''), { supabaseUrl: 'http://backend.example' }).transport).toBeUndefined()
})

// A new token leads to a second post, which is refused as well and ends the matter. A refresh that
// returns the public key or null brings no user token, so there is one post.
it.each([
  ['new', ['Bearer old', 'Bearer new']],
  ['public', ['Bearer old']],
  [null, ['Bearer old']],
])('returns a 401 after a refresh that gave %s', async (fresh, expected) => {
  const { call, bearers } = setUp(() => new Response('', { status: 401 }), { refresh: async () => fresh })
  expect(await call()).toEqual({ status: 401, body: null })
  expect(bearers()).toEqual(expected)
})

it('does not call a backend without a judge again until the hold has run out', async () => {
  // The first call at time 1 starts a hold until 300,001.
  let now = 1
  const unconfigured = () => Response.json({ error: 'unconfigured' }, { status: 503 })
  const { call, fetchImpl } = setUp(unconfigured, { now: () => now })
  await call()
  // This answer comes from the hold: it equals the backend's reply, yet the count of posts stays
  // at one.
  expect(await call()).toEqual({ status: 503, body: { error: 'unconfigured' } })
  expect(fetchImpl).toHaveBeenCalledTimes(1)
  // The clock now stands exactly at the end of the hold, which no longer blocks.
  now += JUDGE_EDGE_UNCONFIGURED_MS
  await call()
  expect(fetchImpl).toHaveBeenCalledTimes(2)
})

it('refuses a reply over the cap', async () => {
  // One byte over the cap is enough for a refusal.
  const { call } = setUp(() => new Response('x'.repeat(MAX_RESPONSE_BYTES + 1)))
  await expect(call()).rejects.toThrow('response-budget')
})

it('gives a developer’s key only to an allowed endpoint', async () => {
  // The first address lacks HTTPS even though it is loopback, the second is another host, and the
  // third merely begins with 'localhost'; the host name must match as a whole.
  for (const endpoint of ['http://localhost/v1', 'https://judge.example/v1', 'https://localhost.example/v1'])
    expect(() => createJudgeTransport(() => 'key', endpoint)).toThrow('endpoint-not-allowed')
  const fetchImpl = vi.fn<typeof fetch>(async () => Response.json({ answers: {} }))
  const direct = createJudgeTransport(() => 'key', 'https://localhost:9/v1', fetchImpl)
  // An empty list of assets is still truthy, so the images header is sent.
  await direct({ ...REQUEST, assets: [] }, signal, { battery: 'lane' })
  expect(fetchImpl.mock.calls[0]![1]).toMatchObject({
    headers: { Authorization: 'Bearer key', 'Kestova-Danger-Zone-Images': 'true' },
    redirect: 'error',
  })
})

// The cause's code beats the message, so the first case is 'reset' and not 'fetch_failed'. The
// timeout is not retried although its message 'network' would match the transient pattern. The
// message holding a key yields the error's name alone, and a value that is no Error yields
// 'error'.
it.each([
  [new Error('fetch failed', { cause: { code: 'ECONNRESET' } }), 'reset', true],
  [new Error('fetch failed'), 'fetch_failed', true],
  [new DOMException('network', 'TimeoutError'), 'timeout', false],
  [new Error('response-budget'), 'response_budget', false],
  [new Error('the key is hunter2'), 'Error', false],
  ['a text', 'error', false],
])('tags %o as %s', (error, tag, isTransient) => {
  expect([transportErrorTag(error), isTransientTransportError(error)]).toEqual([tag, isTransient])
})
