/*
 * Tests callEdgeJson against two kinds of backend. The practice service records its requests and
 * can be told to fail, while serve starts a small HTTP server for a reply that a test writes by
 * hand. Access comes from signIn, which has a real account behind it, or from signedOut, which
 * yields no token. The cases cover the token refresh, streaming, the kinds of failure, time
 * limits, and replies that a proxy or a portal sends in place of the backend.
 */
import { once } from 'node:events'
import { createServer, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../account/client.testing.ts'
import { createEdgeAccess } from './call-frame.ts'
import { callEdgeJson, type EdgeCallSpec, LOOP_SPEC } from './calls.ts'

const service = serviceForTests()
const ANSWER: EdgeCallSpec = { fn: 'desktop-answer', timeoutMs: 60_000, maxReplyBytes: 1_000_000 }
const ASK = { body: { ask: 'What is on today?' } }
const REFRESH = '/auth/v1/token?grant_type=refresh_token'

// Vitest runs a function that a hook returns as its clean-up, and a spy is a function, so void
// keeps it from being returned.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

async function signIn() {
  await service.signUp('ada@example.com')
  const { auth } = createTestClient(service.port)
  await auth.signInWithPassword('ada@example.com', PASSWORD)
  // The tests count requests, so those made by signing up and signing in must not be among them.
  await service.control.reset()
  return createEdgeAccess(configOf(service.port), auth)
}

/**
 * The port can be changed so that the same access works for a server that a test starts itself.
 */
const signedOut = (port = service.port) => ({ ...configOf(port), getAccessToken: async () => null })

it('lets twenty refused calls succeed after one refresh and one replay each', async () => {
  const access = await signIn()
  await service.control.expireAccessTokens()
  // All twenty start together with the same expired token, so one refresh has to serve them all.
  const replies = await Promise.all(Array.from({ length: 20 }, () => callEdgeJson(ASK, access, {}, ANSWER)))
  expect(replies.filter(({ ok, body }) => ok && body?.success)).toHaveLength(20)
  const requests = await service.control.requests()
  expect(requests.filter(({ path }) => path === REFRESH)).toHaveLength(1)
  expect(requests.filter(({ status }) => status === 401)).toHaveLength(20)
  // Twenty refused calls, one refresh and twenty replays make 41.
  expect(requests).toHaveLength(41)
})

it('calls anonymously when the session is unreadable', async () => {
  // The lookup of the token fails outright here, and yet the request must still reach the service,
  // only without a user.
  const access = { ...signedOut(), getAccessToken: () => Promise.reject(new Error('EIO')) }
  expect(await callEdgeJson(ASK, access, {}, ANSWER)).toMatchObject({
    status: 401,
    body: { error: 'no_session' },
  })
  expect(await service.control.requests()).toMatchObject([{ user: false }])
})

it('passes on every piece of a streamed answer', async () => {
  const words: string[] = []
  // Throwing after each piece shows that a failing listener neither ends the call nor keeps later
  // pieces from arriving.
  const onDelta = (text: string) => {
    words.push(text)
    throw new Error('a listener that fails')
  }
  const reply = await callEdgeJson(
    { body: { ...ASK.body, situation: { tools: ['answer'] } } },
    await signIn(),
    { onDelta },
    LOOP_SPEC,
  )
  expect(reply).toMatchObject({ ok: true, status: 200, body: { model: 'claude-sonnet-5-5' } })
  // The joined pieces form the JSON text of the plan, so a piece that is lost, repeated or out of
  // order would show here.
  expect(JSON.parse(words.join(''))).toEqual(reply.body?.plan)
})

// A refusal by the backend keeps its HTTP status, while status 0 stands for a call that got no
// complete answer.
it.each([
  [{ answer: 503 }, { status: 503, body: { kind: 'unexpected_failure' } }],
  [
    { answer: 429, retryAfterMs: 2000 },
    { status: 429, retryAfterMs: 2000 },
  ],
  [{ answer: 'cut' as const }, { status: 0, body: null, error: 'network' }],
  [{ answer: 'nothing' as const }, { status: 0, body: null, error: 'timeout' }],
])('reports the kind of failure: %j', async (outage, reply) => {
  await service.control.begin({ path: '/functions/v1/desktop-answer', ...outage })
  // The call without an answer has to wait for its limit, so it gets 200 ms. The others keep the
  // 60 seconds, so that they can't end as a timeout instead.
  const timeoutMs = outage.answer === 'nothing' ? 200 : ANSWER.timeoutMs
  const result = await callEdgeJson(ASK, signedOut(), {}, { ...ANSWER, timeoutMs })
  expect(result).toMatchObject({ ok: false, ...reply })
})

it('sends nothing without a backend', async () => {
  const access = { ...signedOut(), supabaseUrl: '' }
  expect(await callEdgeJson(ASK, access, {}, ANSWER)).toMatchObject({ status: 0, error: 'not-configured' })
})

async function serve(answer: RequestListener) {
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  const server = createServer(answer).listen(0, '127.0.0.1')
  await once(server, 'listening')
  return { server, access: signedOut((server.address() as AddressInfo).port) }
}

it('passes on the first pieces before the last are written', async () => {
  let stream: ServerResponse
  const { server, access } = await serve((_request, response) => {
    stream = response.writeHead(200, { 'content-type': 'application/x-ndjson' })
    stream.write('{"d":"One"}\n')
  })
  // The server ends its reply only after the first piece was heard. A client that held pieces back
  // until the end would wait here until its time limit.
  const onDelta = (heard: string) => stream.end(JSON.stringify({ final: { heard } }))
  expect(await callEdgeJson(ASK, access, { onDelta }, ANSWER)).toMatchObject({ body: { heard: 'One' } })
  server.close()
})

// Seconds may have a fraction, a date gives the time that is left until then, a past date gives 0
// and other text gives nothing. The date an hour ahead may be off by up to 500 seconds, since the
// clock runs on between building the table and reading the header.
it.each([
  ['1.5', 1500],
  [new Date(Date.now() + 3_600_000).toUTCString(), expect.closeTo(3_600_000, -6)],
  ['Thu, 01 Jan 1970 00:00:00 GMT', 0],
  ['soon', undefined],
])('reads the wait that the backend asks for: %s', async (header, retryAfterMs) => {
  const { server, access } = await serve((_request, response) => {
    response.writeHead(429, { 'retry-after': header }).end('{}')
  })
  expect((await callEdgeJson(ASK, access, {}, ANSWER)).retryAfterMs).toEqual(retryAfterMs)
  server.close()
})

it('times out unless the caller has its own deadline', async () => {
  const spec = { ...ANSWER, timeoutMs: 1 }
  const access = await signIn()
  // The answer takes 100 ms and the limit is 1 ms, so the first call can succeed only if that
  // limit is not applied.
  await service.control.begin({ path: '/functions/v1/desktop-answer', delayMs: 100 })
  const { signal } = new AbortController()
  expect(await callEdgeJson(ASK, access, { ownDeadline: true, signal }, spec)).toMatchObject({
    ok: true,
  })
  // Without a signal there is no deadline of the caller's to rely on, so the 1 ms limit applies in
  // spite of ownDeadline.
  expect(await callEdgeJson(ASK, signedOut(), { ownDeadline: true }, spec)).toMatchObject({
    error: 'timeout',
  })
})

it('does not report an oversized answer as a lost connection', async () => {
  // The status stays 200 because the backend did answer, unlike a lost connection, which gives 0.
  const reply = await callEdgeJson(ASK, await signIn(), {}, { ...ANSWER, maxReplyBytes: 10 })
  expect(reply).toMatchObject({ ok: false, status: 200, body: null, error: 'too-large' })
})

it('closes the connection when the caller stops the call', async () => {
  const caller = new AbortController()
  const { server, access } = await serve((_request, response) => {
    response.writeHead(200, { 'content-type': 'application/x-ndjson' }).write('{"d":"One"}\n')
    response.on('close', () => server.close())
  })
  // Listening starts before the call so that the event can't be missed. The server closes only
  // after the response has closed, so a client that kept its connection would leave the test
  // waiting.
  const closed = once(server, 'close')
  const options = { signal: caller.signal, onDelta: () => caller.abort() }
  expect(await callEdgeJson(ASK, access, options, ANSWER)).toMatchObject({ status: 0, error: 'aborted' })
  await closed
})

// Both replies have status 403 and differ only in their type. The page counts as a proxy's
// refusal, while the JSON passes as the backend's own and keeps its status and body.
it.each([
  ['text/html', '<h1>Blocked by your organisation</h1>', { status: 0, error: 'blocked' }],
  ['application/json', '{"message":"Forbidden"}', { status: 403, body: { message: 'Forbidden' } }],
])('tells a proxy that refuses a call from the backend: %s', async (type, body, expected) => {
  const { server, access } = await serve((_request, response) => {
    response.writeHead(403, { 'content-type': type }).end(body)
  })
  expect(await callEdgeJson(ASK, access, {}, ANSWER)).toMatchObject({ ok: false, ...expected })
  server.close()
})

it('distinguishes a captive portal from the backend', async () => {
  const { server, access } = await serve((_request, response) => {
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end('<h1>Welcome</h1>')
  })
  const reply = await callEdgeJson(ASK, access, {}, ANSWER)
  // A portal answers with status 200, so the status alone would pass for success.
  expect(reply).toMatchObject({ ok: false, status: 200, body: null, captivePortal: true })
  server.close()
})
