import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { registeredClientId } from '../../../../shared/replies/client-id.ts'
import { discard } from '../../../backend/call-frame.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import { isHttps } from '../discovery/published-documents.ts'
import type { SignInServer } from '../discovery/sign-in-server.ts'

const REGISTER_TIMEOUT_MS = 10_000
const MAX_BYTES = 100_000

/** As whom Jarn signs in. */
export interface SignInClient {
  mode: 'registered' | 'cimd' | 'dcr'
  clientId: string
  /** Came with a registration. */
  clientSecret?: string
}

interface ResolveClientDeps {
  send: typeof fetch
  server: SignInServer
  entry: Pick<ConnectorCatalogEntry, 'name' | 'authModes' | 'registeredClientId'>
  /** The address of Jarn's client metadata document. */
  clientMetadataUrl: string
  clientMetadataLive(send: typeof fetch, address: string): Promise<boolean>
  /** The address of the product's web site. */
  siteUrl: string
  /** Called only for a registration, which needs the address beforehand. */
  redirectUri(): Promise<string>
}

async function register({
  send,
  server,
  siteUrl,
  redirectUri,
}: ResolveClientDeps): Promise<SignInClient | undefined> {
  const { registration_endpoint: endpoint } = server
  if (!isHttps(endpoint)) return undefined
  const redirect = await redirectUri()
  try {
    const response = await send(endpoint, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
      redirect: 'error',
      signal: AbortSignal.timeout(REGISTER_TIMEOUT_MS),
      body: JSON.stringify({
        client_name: 'Jarn',
        // A development build has no public site, and some services refuse any other address.
        ...(isHttps(siteUrl) && { client_uri: siteUrl }),
        application_type: 'native',
        redirect_uris: [redirect],
        grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'],
        token_endpoint_auth_method: 'none',
      }),
    })
    if (!response.ok) {
      discard(response)
      return undefined
    }
    const { client_id: id, client_secret: secret } = (await readJsonObject(response, MAX_BYTES)) ?? {}
    if (typeof id !== 'string' || !id) return undefined
    return {
      mode: 'dcr',
      clientId: id,
      ...(typeof secret === 'string' && secret && { clientSecret: secret }),
    }
  } catch {
    return undefined
  }
}

/** Finds a client that the service accepts, in the order of the entry's modes. Throws `ConnectorAuthError`. */
export async function resolveClient(deps: ResolveClientDeps): Promise<SignInClient> {
  const { send, server, entry, clientMetadataUrl, clientMetadataLive } = deps
  for (const mode of entry.authModes) {
    if (mode === 'registered') {
      const clientId = registeredClientId(entry)
      if (clientId) return { mode, clientId }
    } else if (mode === 'cimd' && server.client_id_metadata_document_supported) {
      if (await clientMetadataLive(send, clientMetadataUrl)) return { mode, clientId: clientMetadataUrl }
    } else if (mode === 'dcr') {
      const client = await register(deps)
      if (client) return client
    }
  }
  throw new ConnectorAuthError(`${entry.name} does not accept Jarn as a sign-in client yet.`, 'unsupported')
}
