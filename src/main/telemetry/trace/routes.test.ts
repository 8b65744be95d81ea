/*
 * Sends real HTTP requests to the trace routes, through a server on a free loopback port. One
 * tracing session with one recorded ask serves all the tests, so they share its state.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { handleTraceRoute } from './routes.ts'
import { record } from './spans.ts'
import { startTracing, tracing } from './state.ts'

const server = createServer((request, response) => {
  // Status 418 shows that the handler returned false and left the request alone.
  if (!handleTraceRoute(request, response)) response.writeHead(418).end('{}')
})
let address: string

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which is read back below.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  startTracing({ sessionId: 'run1' })
  // This root span lasts 3 ms, which the summary returns as `wallMs`.
  record('ask', { ms: 3, askId: 'ask1' })
})
afterAll(() => {
  // `close` alone would wait for connections that are still open, such as an event stream.
  server.closeAllConnections()
  server.close()
})

// The two 404 errors differ: 'not found' is a path of the wrong form, 'no such trace' a
// well-formed id that is not held. The path `/traces` must match exactly, so a query leaves it
// unhandled.
test.each([
  ['/traces', 200, { ok: true, sessionId: 'run1', clock: null, traces: [{ askId: 'ask1' }] }],
  ['/trace/ask1', 200, { 0: { name: 'jarn.trace' } }],
  ['/trace/ask1/summary', 200, { ok: true, summary: { wallMs: 3 } }],
  ['/trace/ask2', 404, { ok: false, error: 'no such trace' }],
  ['/trace/ask2/summary', 404, { ok: false, error: 'no such trace' }],
  ['/trace/ask1/spans', 404, { ok: false, error: 'not found' }],
  ['/trace/', 404, { ok: false, error: 'not found' }],
  ['/traces?all', 418, {}],
])('GET %s answers %d', async (path, status, body) => {
  const response = await fetch(address + path)
  expect(response.status).toBe(status)
  expect(await response.json()).toMatchObject(body)
})

test('handles only GET requests', async () => {
  expect((await fetch(`${address}/traces`, { method: 'POST' })).status).toBe(418)
})

test('streams every span while a client listens', async () => {
  const leave = new AbortController()
  const { body, headers } = await fetch(`${address}/trace/live`, { signal: leave.signal })
  expect(headers.get('content-type')).toBe('text/event-stream')
  const reader = body!.pipeThrough(new TextDecoderStream()).getReader()
  expect((await reader.read()).value).toBe('event: hello\ndata: {"sessionId":"run1","clock":null}\n\n')
  // Recorded only after the greeting was read, so the next chunk must come from the live
  // subscription.
  record('route.model', { ms: 1, askId: 'ask3' })
  expect((await reader.read()).value).toMatch(
    /^event: span\ndata: {"askId":"ask3","name":"route\.model",.*}\n\n$/,
  )
  leave.abort()
  // The server notices the disconnect some time after the abort, so the check is repeated until
  // the listener is gone.
  await soon.passes(() => expect(tracing.listeners.size).toBe(0))
})
