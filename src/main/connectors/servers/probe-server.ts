import { discard } from '../../backend/call-frame.ts'
import { ConnectorAuthError } from '../contract/errors.ts'
import { type Discovery, discover } from '../sign-in/discovery/discover.ts'
import { mcpProbe } from '../sign-in/discovery/mcp-probe.ts'

export type ServerSignIn =
  | { kind: 'oauth'; server: Discovery['server'] }
  | { kind: 'key' }
  | { kind: 'open' }
  | { kind: 'unreachable' }

/** Finds out how an MCP server signs its users in. Throws when its sign-in can't be used. */
export async function probeServer(send: typeof fetch, url: string): Promise<ServerSignIn> {
  try {
    return { kind: 'oauth', server: (await discover(send, url)).server }
  } catch (error) {
    if (!(error instanceof ConnectorAuthError) || error.code !== 'discovery') throw error
  }
  const response = await mcpProbe(send, url).catch(() => undefined)
  if (!response) return { kind: 'unreachable' }
  discard(response)
  if (response.status === 401 || response.status === 403) return { kind: 'key' }
  return response.ok ? { kind: 'open' } : { kind: 'unreachable' }
}
