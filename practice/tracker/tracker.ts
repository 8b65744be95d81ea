import type { IncomingMessage, ServerResponse } from 'node:http'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { z } from 'zod'
import { createSignInServer, SCOPES, type SignInServerOptions } from './sign-in-server.ts'

const PAGE_SIZE = 100
/** Lists only the tools that read. */
const READ_ONLY_PATH = '/mcp/readonly'

export interface TrackerIssue {
  id: string
  title: string
  status: 'open' | 'done'
}

const json = (response: ServerResponse, status: number, body: object, headers = {}) =>
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))

const textResult = (value: unknown) => ({ content: [{ type: 'text' as const, text: JSON.stringify(value) }] })

export interface TrackerOptions extends SignInServerOptions {
  /** The name of the MCP server. */
  host: string
  /** The name of its sign-in server. */
  authHost: string
  issueCount?: number
}

/** An issue tracker with an MCP server and a sign-in of its own, which fails on request. */
export function createTracker({ host, authHost, issueCount = 3, ...signInOptions }: TrackerOptions) {
  const endpoint = `https://${host}/mcp`
  const issuer = `https://${authHost}`
  const issues = Array.from(
    { length: issueCount },
    (_, index): TrackerIssue => ({ id: `T-${index + 1}`, title: `Issue ${index + 1}`, status: 'open' }),
  )
  const signIn = createSignInServer(issuer, signInOptions)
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

  function createMcpServer(response: ServerResponse, isReadOnly: boolean): McpServer {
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
    if (isReadOnly) return server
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
      const metadata = `https://${host}/.well-known/oauth-protected-resource/mcp`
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
    await createMcpServer(response, request.url === READ_ONLY_PATH).connect(
      transport as Parameters<McpServer['connect']>[0],
    )
    await transport.handleRequest(request, response)
  }

  return {
    endpoint,
    issuer,
    issues,
    requests,
    state,
    /** Answers requests for both names. */
    handle(request: IncomingMessage, response: ServerResponse): void {
      const asked = request.headers['x-forwarded-host'] ?? request.headers.host
      const path = request.url?.split('?')[0]
      requests.push(`${request.method} ${asked}${path}`)
      if (asked === authHost) signIn.handle(request, response)
      else if (path === '/mcp' || path === READ_ONLY_PATH)
        handleMcp(request, response).catch((error) => json(response, 500, { error: String(error) }))
      else if (path === '/.well-known/oauth-protected-resource/mcp')
        json(response, 200, { resource: endpoint, authorization_servers: [issuer], scopes_supported: SCOPES })
      else json(response, 404, { error: 'not_found' })
    },
    /** Refuses every access token that was used so far. */
    expireTokens(): void {
      for (const token of seenTokens) expired.add(token)
    },
  }
}
