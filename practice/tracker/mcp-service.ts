import type { IncomingMessage, ServerResponse } from 'node:http'
import { createMcpEndpoint, type FailureState, type ServiceTool, sendJson } from './mcp-endpoint.ts'
import { createSignInServer, SCOPES, type SignInServerOptions } from './sign-in-server.ts'

/** Lists only the tools that read. */
const READ_ONLY_PATH = '/mcp/readonly'

export interface McpServiceOptions extends SignInServerOptions {
  /** The name of the MCP server. */
  host: string
  /** The name of its sign-in server. */
  authHost: string
}

/** A service with an MCP server and a sign-in of its own, which fails on request. */
export function createMcpService<State extends FailureState>(
  { host, authHost, ...signInOptions }: McpServiceOptions,
  state: State,
  listTools: () => ServiceTool[],
) {
  const endpoint = `https://${host}/mcp`
  const issuer = `https://${authHost}`
  const signIn = createSignInServer(issuer, signInOptions)
  const mcp = createMcpEndpoint({ state, listTools })
  const expired = new Set<string>()
  const seenTokens = new Set<string>()
  /** The paths that were requested, by host. */
  const requests: string[] = []

  async function handleMcp(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? ''
    const scopes = expired.has(token) ? undefined : await signIn.scopesOf(token)
    if (!scopes) {
      const metadata = `https://${host}/.well-known/oauth-protected-resource/mcp`
      const challenge = { 'WWW-Authenticate': `Bearer resource_metadata="${metadata}"` }
      sendJson(response, 401, { error: 'invalid_token' }, challenge)
      return
    }
    seenTokens.add(token)
    await mcp.handle(request, response, request.url === READ_ONLY_PATH)
  }

  return {
    endpoint,
    issuer,
    requests,
    calls: mcp.calls,
    state,
    /** Answers requests for both names. */
    handle(request: IncomingMessage, response: ServerResponse): void {
      const asked = request.headers['x-forwarded-host'] ?? request.headers.host
      const path = request.url?.split('?')[0]
      requests.push(`${request.method} ${asked}${path}`)
      if (asked === authHost) signIn.handle(request, response)
      else if (path === '/mcp' || path === READ_ONLY_PATH)
        handleMcp(request, response).catch((error) => sendJson(response, 500, { error: String(error) }))
      else if (path === '/.well-known/oauth-protected-resource/mcp')
        sendJson(response, 200, {
          resource: endpoint,
          authorization_servers: [issuer],
          scopes_supported: SCOPES,
        })
      else sendJson(response, 404, { error: 'not_found' })
    },
    /** Refuses every access token that was used so far. */
    expireTokens(): void {
      for (const token of seenTokens) expired.add(token)
    },
  }
}
