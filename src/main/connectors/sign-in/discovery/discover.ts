import { listOf } from '../../../../shared/util/present.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { discard } from '../../../backend/call-frame.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import { type Challenge, parseWwwAuthenticate } from './challenge.ts'
import { mcpProbe } from './mcp-probe.ts'
import { fetchDocument, isHttps, wellKnownAddresses } from './published-documents.ts'
import { authServerMetadata, findSignInServer, type SignInServer, textsOf } from './sign-in-server.ts'

/** What the tokens of an MCP server are for, and who issues them. */
interface ProtectedResource {
  resource: string
  authorization_servers: string[]
  scopes_supported?: string[]
}

export interface Discovery {
  resource: ProtectedResource
  server: SignInServer
  /** The scopes that the server named when it refused a call without a token. */
  challengeScope?: string
}

const problem = (message: string) => new ConnectorAuthError(message, 'discovery')

/** Whether tokens for the resource are good for the endpoint: they have one host, and the path is at or below. */
function covers(resource: string, endpoint: string): boolean {
  const [whole, part] = [URL.parse(resource), URL.parse(endpoint)]
  if (!whole || !part || whole.origin !== part.origin) return false
  const path = trimEndChars(whole.pathname, '/')
  return part.pathname === path || part.pathname.startsWith(`${path}/`)
}

async function readChallenge(send: typeof fetch, endpoint: string): Promise<Challenge | undefined> {
  try {
    const response = await mcpProbe(send, endpoint)
    discard(response)
    return response.status === 401
      ? parseWwwAuthenticate(response.headers.get('www-authenticate'))
      : undefined
  } catch {
    return undefined
  }
}

async function findResource(
  send: typeof fetch,
  endpoint: string,
  named: string | undefined,
): Promise<ProtectedResource | undefined> {
  const isOwn = isHttps(named) && new URL(named).origin === new URL(endpoint).origin
  const addresses = [...(isOwn ? [named] : []), ...wellKnownAddresses(endpoint, 'oauth-protected-resource')]
  for (const address of new Set(addresses)) {
    const { resource, authorization_servers, scopes_supported } = (await fetchDocument(send, address)) ?? {}
    if (typeof resource !== 'string' || listOf(authorization_servers).length === 0) continue
    if (!covers(resource, endpoint))
      throw problem('The service described a different resource than the one Jarn connected to.')
    return {
      resource,
      authorization_servers: textsOf(authorization_servers),
      scopes_supported: textsOf(scopes_supported),
    }
  }
  return undefined
}

/** Finds out where the user signs in to an MCP server. Throws `ConnectorAuthError`. */
export async function discover(send: typeof fetch, endpoint: string): Promise<Discovery> {
  const challenge = await readChallenge(send, endpoint)
  const named = challenge?.params.get('resource_metadata')
  const scope = challenge?.params.get('scope')
  const withScope = scope === undefined ? {} : { challengeScope: scope }
  const resource = await findResource(send, endpoint, named)
  if (resource) {
    const issuer = resource.authorization_servers.find(isHttps)
    if (!issuer) throw problem('This service named no secure sign-in server.')
    return { resource, server: await authServerMetadata(send, issuer), ...withScope }
  }
  // Servers from before that document existed are their own sign-in servers.
  const { origin } = new URL(endpoint)
  const server = named
    ? undefined
    : await findSignInServer(send, origin, (issuer) => issuer === origin || issuer === `${origin}/`)
  if (!server) throw problem('This service did not publish its sign-in details.')
  return { resource: { resource: endpoint, authorization_servers: [server.issuer] }, server, ...withScope }
}
