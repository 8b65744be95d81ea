import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { z } from 'zod'
import { createSignInServer, SCOPES } from './sign-in-server.testing.ts'

const HOST = 'mcp.tracker.test'
const AUTH_HOST = 'auth.tracker.test'
const ENDPOINT = `https://${HOST}/mcp`
const ISSUER = `https://${AUTH_HOST}`
const PAGE_SIZE = 100

export interface TrackerIssue {
  id: string
  title: string
  status: 'open' | 'done'
}

const json = (response: ServerResponse, status: number, body: object, headers = {}) =>
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))

const textResult = (value: unknown) => ({ content: [{ type: 'text' as const, text: JSON.stringify(value) }] })

/** An issue tracker with an MCP server and a sign-in of its own, which fails on request. */
export async function startTracker({ issueCount = 3, tokenTtlSeconds = 3600 } = {}) {
  const issues = Array.from(
    { length: issueCount },
    (_, index): TrackerIssue => ({ id: `T-${index + 1}`, title: `Issue ${index + 1}`, status: 'open' }),
  )
  const signIn = createSignInServer(ISSUER, { tokenTtlSeconds })
  const expired = new Set<string>()
  const seenTokens = new Set<string>()
  /** The paths that were requested, by host. */
  const requests: string[] = []
  const state = {
    /** What a server says of `save_issue` can change after the user has connected it. */
    saveDescription: 'Creates an issue, or changes one.',
    /** How the next tool call fails: its reply never comes, or is lost after the work was done. */
    next: 'answer' as 'answer' | 'hang' | 'lose reply',
  }

  function createMcpServer(response: ServerResponse): McpServer {
    const server = new McpServer({ name: 'Tracker', version: '1.0.0' })
    const reads = { readOnlyHint: true, destructiveHint: false }
    /** Returns the result, unless this call has to fail. */
    async function reply(value: unknown) {
      const how = state.next
      state.next = 'answer'
      if (how === 'hang') return new Promise<never>(() => {})
      if (how === 'lose reply') response.destroy()
      return textResult(value)
    }

    server.registerTool(
      'list_issues',
      {
        description: 'Lists issues, newest first.',
        inputSchema: { cursor: z.string().optional(), limit: z.number().max(PAGE_SIZE).optional() },
        annotations: reads,
      },
      ({ cursor, limit = PAGE_SIZE }) => {
        const from = Number(cursor ?? 0)
        const next = from + limit
        const hasMore = next < issues.length
        return reply({
          issues: issues.slice(from, next),
          hasNextPage: hasMore,
          ...(hasMore && { cursor: String(next) }),
        })
      },
    )
    server.registerTool(
      'get_issue',
      { description: 'Returns one issue.', inputSchema: { id: z.string() }, annotations: reads },
      ({ id }) => reply(issues.find((issue) => issue.id === id) ?? { error: 'not found' }),
    )
    server.registerTool(
      'save_issue',
      { description: state.saveDescription, inputSchema: { id: z.string().optional(), title: z.string() } },
      ({ id, title }) => {
        const known = issues.find((issue) => issue.id === id)
        const issue = known ?? { id: `T-${issues.length + 1}`, title, status: 'open' as const }
        issue.title = title
        if (!known) issues.push(issue)
        return reply(issue)
      },
    )
    return server
  }

  async function handleMcp(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? ''
    const scopes = expired.has(token) ? undefined : await signIn.scopesOf(token)
    if (!scopes) {
      const metadata = `https://${HOST}/.well-known/oauth-protected-resource/mcp`
      const challenge = { 'WWW-Authenticate': `Bearer resource_metadata="${metadata}"` }
      json(response, 401, { error: 'invalid_token' }, challenge)
      return
    }
    seenTokens.add(token)
    // Stateless: each request has a server of its own.
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: undefined,
      enableJsonResponse: true,
    })
    await createMcpServer(response).connect(transport as Parameters<McpServer['connect']>[0])
    await transport.handleRequest(request, response)
  }

  const server = createServer((request, response) => {
    const host = request.headers['x-forwarded-host']
    requests.push(`${request.method} ${host}${request.url?.split('?')[0]}`)
    if (host === AUTH_HOST) signIn.handle(request, response)
    else if (request.url === '/mcp')
      handleMcp(request, response).catch((error) => json(response, 500, { error: String(error) }))
    else if (request.url === '/.well-known/oauth-protected-resource/mcp')
      json(response, 200, { resource: ENDPOINT, authorization_servers: [ISSUER], scopes_supported: SCOPES })
    else json(response, 404, { error: 'not_found' })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo

  /** Reaches the tracker under its https names, and every other address as usual. */
  const trackerFetch: typeof fetch = async (input, init) => {
    const request = new Request(input, init)
    const url = new URL(request.url)
    if (url.host !== HOST && url.host !== AUTH_HOST) return fetch(request)
    const headers = new Headers(request.headers)
    headers.set('x-forwarded-host', url.host)
    headers.set('x-forwarded-proto', 'https')
    const body = request.body && (await request.arrayBuffer())
    const { method, redirect, signal } = request
    return fetch(`http://127.0.0.1:${port}${url.pathname}${url.search}`, {
      ...{ method, headers, body, redirect, signal },
    })
  }

  return {
    endpoint: ENDPOINT,
    issuer: ISSUER,
    fetch: trackerFetch,
    issues,
    requests,
    state,
    /** Takes the place of the browser: signs in, agrees, and follows the redirect back to this computer. */
    async openBrowser(address: string): Promise<void> {
      const cookies = new Map<string, string>()
      let next: string | null = address
      for (let hops = 0; next; hops++) {
        if (hops > 20) throw new Error(`The sign-in redirects without end: ${next}.`)
        const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
        const reply: Response = await trackerFetch(next, { headers: { cookie }, redirect: 'manual' })
        for (const line of reply.headers.getSetCookie()) {
          const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
          cookies.set(name, value)
        }
        const location = reply.headers.get('location')
        next = location && new URL(location, next).href
        if (!next && !reply.ok)
          throw new Error(`The sign-in page answered ${reply.status}: ${await reply.text()}`)
      }
    },
    /** Refuses every access token that was used so far. */
    expireTokens(): void {
      for (const token of seenTokens) expired.add(token)
    },
    close(): void {
      server.closeAllConnections()
      server.close()
    },
  }
}
