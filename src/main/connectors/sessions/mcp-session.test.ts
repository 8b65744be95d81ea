/*
 * Runs `McpSession` against servers on real local ports, so that HTTP and the SDK take part in the
 * tests. The earlier tests use servers from `startEverything`; the later ones script each reply
 * through `startServer`, which hands `answer` the parsed message and returns a session for that
 * server. `server` is shared and replaced during the first test, so the tests after it talk to the
 * restarted one. Sessions are closed by `onTestFinished`, also when an expectation fails.
 */
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { classifyCallError } from '../ledger/call-error.ts'
import { startEverything } from '../peers/everything.testing.ts'
import { ConnectionLost, MAX_TOOL_PAGES, McpSession, SessionClosed } from './mcp-session.ts'

let server = await startEverything()
// Reads the variable only when it runs, and so closes the server that the restart put there.
afterAll(() => server.close())

it('lists and calls the tools of a real server, also after its restart', async () => {
  const session = new McpSession(server.endpoint, fetch)
  onTestFinished(() => session.close())
  const { tools, truncated } = await session.listTools()
  expect(tools.map(({ name }) => name)).toEqual(expect.arrayContaining(['echo', 'get-sum']))
  expect(truncated).toBeUndefined()
  const echo = () => session.callTool('echo', { message: 'hi' })
  const reply = { content: [{ type: 'text', text: 'Echo: hi' }] }
  expect(await echo()).toMatchObject(reply)

  // With nothing listening, the call fails without an HTTP status. `isSessionLost` is then false,
  // so the error goes to the caller and the client stays open.
  await server.close()
  await expect(echo()).rejects.toThrow()
  // The same port keeps the session's endpoint valid. The new server doesn't know the old session,
  // so the call has to open another one and be sent again, which the caller doesn't notice.
  server = await startEverything(server.port)
  expect(await echo()).toMatchObject(reply)
})

it('stops a call when its signal aborts', async () => {
  const session = new McpSession(server.endpoint, fetch)
  onTestFinished(() => session.close())
  const stop = new AbortController()
  // The operation would take 60 seconds, so the abort has to end it. The signal goes only to the
  // request, not to the opening: an abort that comes while the session opens takes effect after
  // that.
  const call = session.callTool('trigger-long-running-operation', { duration: 60, steps: 2 }, stop.signal)
  setTimeout(() => stop.abort(), 50)
  await expect(call).rejects.toThrow()
})

it('closes while it opens, and opens again for the next call', async () => {
  const session = new McpSession(server.endpoint, fetch)
  onTestFinished(() => session.close())
  // Neither call is awaited, so both wait for the same opening when `close` comes. It finds no
  // open client and only raises the generation, which makes the opening throw `SessionClosed` for
  // both.
  const [first, second] = [session.listTools(), session.listTools()]
  // Handles both rejections before `close` is awaited. Otherwise they could count as unhandled.
  const settled = Promise.allSettled([first, second])
  await session.close()
  expect(await settled).toMatchObject([
    { reason: expect.any(SessionClosed) },
    { reason: expect.any(SessionClosed) },
  ])
  // A close isn't final: the failed opening was forgotten, so this call starts a new one.
  expect((await session.listTools()).tools.length).toBeGreaterThan(3)
})

it('serves the oldest servers, and stops a call when their events break off', async () => {
  const oldest = await startEverything(undefined, 'sse')
  const session = new McpSession(oldest.endpoint, fetch)
  onTestFinished(() => session.close())
  expect((await session.listTools()).tools.length).toBeGreaterThan(3)
  const call = session.callTool('trigger-long-running-operation', { duration: 60, steps: 2 })
  // Attached before the server closes, so that the rejection finds a handler whenever it comes.
  const failed = expect(call).rejects.toThrow(ConnectionLost)
  // Gives the request time to reach the server. The call must be waiting for its reply when the
  // events end, or it would fail while it is sent.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await oldest.close()
  await failed
})

it('gives a call more time while the server reports progress', async () => {
  // Long, so that a busy machine still delivers the progress in time.
  const session = new McpSession(server.endpoint, fetch, { callTimeoutMs: 5000 })
  onTestFinished(() => session.close())
  // Both runs take 8 seconds, longer than the 5 seconds a call gets. With 16 steps, progress comes
  // every 0.5 seconds and restarts the time; with 1 step, none comes before the 5 seconds are up.
  const run = (steps: number) => session.callTool('trigger-long-running-operation', { duration: 8, steps })
  const [steady, silent] = await Promise.allSettled([run(16), run(1)])
  expect(steady).toMatchObject({ value: { content: [{ text: expect.stringContaining('completed') }] } })
  expect(silent).toMatchObject({ reason: { message: expect.stringMatching(/timed out/i) } })
})

/**
 * The part of a JSON-RPC message that the scripted servers read. Without an `id` it is a
 * notification, which gets no reply.
 */
interface Message {
  id?: number
  method: string
  params: { protocolVersion: string }
}

/** Starts a server that answers each request with what `answer` returns, or by itself when that returns nothing. */
async function startServer(answer: (message: Message, response: ServerResponse) => object | undefined) {
  const raw = createServer(async (request, response) => {
    let text = ''
    for await (const chunk of request) text += chunk
    // Answers the client's request to end its session: 405 says that the server doesn't offer
    // this.
    if (request.method === 'DELETE') return void response.writeHead(405).end()
    // A GET has no body to parse; it asks for the stream of events. It gets a made-up message with
    // an `id`, so that `answer` can serve it and it isn't taken for a notification below.
    const message: Message = request.method === 'GET' ? { id: 0, method: 'events' } : JSON.parse(text)
    const reply = answer(message, response)
    // `answer` has seen the notification too, but what it returned is ignored. A request for which
    // it returned nothing gets no reply here: `answer` then writes to `response` itself or leaves
    // it open.
    if (message.id === undefined) response.writeHead(202).end()
    else if (reply) {
      response.writeHead(200, { 'Content-Type': 'application/json' })
      response.end(JSON.stringify({ jsonrpc: '2.0', id: message.id, ...reply }))
    }
  })
  // Port 0 lets the system pick a free one, which the endpoint below reads back.
  await new Promise<void>((resolve) => raw.listen(0, '127.0.0.1', resolve))
  const session = new McpSession(`http://127.0.0.1:${(raw.address() as AddressInfo).port}/`, fetch)
  // The session goes first, while the server can still answer it. `raw.close` only stops new
  // connections, so event streams that are still open have to be cut as well.
  onTestFinished(async () => {
    await session.close()
    raw.close()
    raw.closeAllConnections()
  })
  return session
}
/**
 * Repeats the version that the client asked for, so that the client accepts it.
 */
const initialized = ({ params }: Message, tools: object = {}) => ({
  result: {
    protocolVersion: params.protocolVersion,
    capabilities: { tools },
    serverInfo: { name: 's', version: '1' },
  },
})
/**
 * Makes the client go on with `initialize` after its question for the version.
 */
const UNKNOWN_METHOD = { error: { code: -32601, message: 'Method not found' } }

it('speaks the newest revision of the protocol where the server offers it', async () => {
  const methods: string[] = []
  const session = await startServer(({ method }) => {
    methods.push(method)
    const complete = { resultType: 'complete', ttlMs: 0, cacheScope: 'private' }
    return method === 'server/discover'
      ? { result: { ...complete, supportedVersions: ['2026-07-28'], capabilities: { tools: {} } } }
      : { result: { ...complete, tools: [{ name: 'list', inputSchema: { type: 'object' } }] } }
  })
  expect((await session.listTools()).tools).toMatchObject([{ name: 'list' }])
  // An exact list: an `initialize` or a notification between the two would fail the test.
  expect(methods).toEqual(['server/discover', 'tools/list'])
})

it('tells when the tools have changed, and that a reply was lost', async () => {
  let events: ServerResponse | undefined
  const session = await startServer((message, response) => {
    if (message.method === 'initialize') return initialized(message, { listChanged: true })
    if (message.method === 'tools/list') return { result: { tools: [] } }
    if (message.method === 'server/discover') return UNKNOWN_METHOD
    if (message.id === undefined) return undefined
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    // A comment line of the event stream. It sends the headers at once without being an event.
    response.write(': open\n\n')
    if (message.method === 'events') events = response
    else setTimeout(() => response.destroy(), 50)
    return undefined
  })
  const onChanged = vi.fn()
  // Set before the session opens. The client gets a function that looks the listener up at each
  // change.
  session.onToolsChanged(onChanged)
  await session.listTools()
  // The client asks for the events on its own time, maybe after the tools were listed.
  await soon(() => events).toBeDefined()
  events!.write('data: {"jsonrpc":"2.0","method":"notifications/tools/list_changed"}\n\n')
  await soon(() => onChanged.mock.calls.length).toBe(1)
  await expect(session.callTool('pay', {})).rejects.toThrow(ConnectionLost)
  // The ledger sees only the words of the error, so a new wording in `ConnectionLost` must still
  // be classified like this.
  expect(classifyCallError(new ConnectionLost().message)).toBe('timeout')
})

it('connects also when the question for the version makes the server fail', async () => {
  const session = await startServer((message, response) => {
    // The response ends here, and `undefined` is returned below so that `startServer` doesn't
    // write to it again.
    if (message.method === 'server/discover') response.writeHead(500).end()
    return message.method === 'initialize'
      ? initialized(message)
      : message.method === 'tools/list'
        ? { result: { tools: [{ name: 'list' }] } }
        : undefined
  })
  expect((await session.listTools()).tools).toHaveLength(1)
})

it('keeps the usable tools of a careless server, and reads a bounded number of pages', async () => {
  let pages = 0
  const session = await startServer((message) => {
    if (message.method === 'initialize') return initialized(message)
    if (message.method !== 'tools/list') return UNKNOWN_METHOD
    // Of the three rows only the first is usable, and it loses its bad title. `tools` is evaluated
    // first, so `pages` has already gone up for the cursor and the lifetime: page 1 gives 30 000,
    // pages 2 and 3 give values that are dropped, page 4 gives 60 000.
    return {
      result: {
        tools: [{ name: `t${++pages}`, inputSchema: { type: 'object' }, title: 5 }, { name: '' }, null],
        nextCursor: String(pages),
        ttlMs: [60_000, 30_000, -1, 'x'][pages % 4],
      },
    }
  })
  const { tools, ttlMs, truncated } = await session.listTools()
  // One tool from each page, and the cursor never ends, so the limit stops the loop.
  expect(tools).toHaveLength(MAX_TOOL_PAGES)
  expect(tools[0]).toEqual({ name: 't1', inputSchema: { type: 'object' } })
  expect([ttlMs, truncated]).toEqual([30_000, true])
})
