import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { startEverything } from '../peers/everything.testing.ts'
import { MAX_TOOL_PAGES, McpSession, SessionClosed } from './mcp-session.ts'

let server = await startEverything()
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

  await server.close()
  await expect(echo()).rejects.toThrow()
  server = await startEverything(server.port)
  expect(await echo()).toMatchObject(reply)
})

it('stops a call when its signal aborts', async () => {
  const session = new McpSession(server.endpoint, fetch)
  onTestFinished(() => session.close())
  const stop = new AbortController()
  const call = session.callTool('trigger-long-running-operation', { duration: 60, steps: 2 }, stop.signal)
  setTimeout(() => stop.abort(), 50)
  await expect(call).rejects.toThrow()
})

it('closes while it opens, and opens again for the next call', async () => {
  const session = new McpSession(server.endpoint, fetch)
  onTestFinished(() => session.close())
  const [first, second] = [session.listTools(), session.listTools()]
  const settled = Promise.allSettled([first, second])
  await session.close()
  expect(await settled).toMatchObject([
    { reason: expect.any(SessionClosed) },
    { reason: expect.any(SessionClosed) },
  ])
  expect((await session.listTools()).tools.length).toBeGreaterThan(3)
})

it('keeps the usable tools of a careless server, and reads a bounded number of pages', async () => {
  let pages = 0
  const careless = createServer(async (request, response) => {
    let text = ''
    for await (const chunk of request) text += chunk
    const { id, method, params } = JSON.parse(text || '{}')
    if (id === undefined) return void response.writeHead(request.method === 'GET' ? 405 : 202).end()
    const result =
      method === 'initialize'
        ? {
            protocolVersion: params.protocolVersion,
            capabilities: {},
            serverInfo: { name: 's', version: '1' },
          }
        : {
            tools: [{ name: `t${++pages}`, inputSchema: { type: 'object' }, title: 5 }, { name: '' }, null],
            nextCursor: String(pages),
            ttlMs: [60_000, 30_000, -1, 'x'][pages % 4],
          }
    response.writeHead(200, { 'Content-Type': 'application/json' })
    response.end(JSON.stringify({ jsonrpc: '2.0', id, result }))
  })
  await new Promise<void>((resolve) => careless.listen(0, '127.0.0.1', resolve))
  const session = new McpSession(`http://127.0.0.1:${(careless.address() as AddressInfo).port}/`, fetch)
  onTestFinished(async () => {
    await session.close()
    careless.close()
    careless.closeAllConnections()
  })
  const { tools, ttlMs, truncated } = await session.listTools()
  expect(tools).toHaveLength(MAX_TOOL_PAGES)
  expect(tools[0]).toEqual({ name: 't1', inputSchema: { type: 'object' } })
  expect([ttlMs, truncated]).toEqual([30_000, true])
})
