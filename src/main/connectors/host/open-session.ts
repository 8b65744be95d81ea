/*
 * Chooses and builds the session for one connection, and keeps none of them itself. A local
 * connection goes straight to the local sources. Any other needs its catalog entry, and gets
 * either the vendor's own client or an MCP session whose `fetch` is wrapped to add the token or,
 * without a token, to refuse redirects. Combinations that have no session throw at once, before
 * any is made.
 */
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { Catalog } from '../contract/catalog.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import type { ConnectorSession } from '../contract/session.ts'
import type { TokenSource } from '../contract/token-store.ts'
import type { VendorServices } from '../contract/vendor-service.ts'
import { keySafeSession } from '../keys/key-safe-session.ts'
import type { ConnectorStore } from './connector-store.ts'

export interface OpenSessionDeps {
  store: ConnectorStore
  catalog: Pick<Catalog, 'entry'>
  vendors: VendorServices
  local?: Pick<LocalSources, 'session'>
  fetchFor(entry: ConnectorCatalogEntry): typeof fetch
  tokenSource(connection: ConnectorConnection, send: typeof fetch): TokenSource
  /** A session with an MCP server, through this `fetch`. */
  mcpSession(endpoint: string, send: typeof fetch): ConnectorSession
  /** Adds the connection's token to each request. */
  authedFetch(tokens: TokenSource, send: typeof fetch): typeof fetch
  now?: () => number
}

/**
 * `redirect` comes after the spread, so it overrides the caller's setting, and `fetch` rejects
 * instead of following a redirect.
 */
const refusingRedirects =
  (send: typeof fetch): typeof fetch =>
  (address, init) =>
    send(address, { ...init, redirect: 'error' })

/** Returns the function that opens a connection's session: over MCP, with a client of our own, or on this computer. */
export function createOpenSession(
  deps: OpenSessionDeps,
): (connection: ConnectorConnection) => ConnectorSession {
  const { store, catalog, vendors, local, fetchFor, tokenSource, mcpSession, authedFetch } = deps

  function openRemote(connection: ConnectorConnection, entry: ConnectorCatalogEntry): ConnectorSession {
    const send = fetchFor(entry)
    if (connection.authMode === 'none') {
      if (entry.origin !== 'custom') throw new Error('That service has no open session on this Mac.')
      return mcpSession(connection.endpoint, refusingRedirects(send))
    }
    const tokens = tokenSource(connection, send)
    const vendor = vendors.get(entry.id)
    // Comes before the two checks below, so a service that they would refuse still works if its
    // vendor brings a session.
    if (vendor?.session) {
      const { now = Date.now } = deps
      return vendor.session({ connection, entry, tokens, tokenStore: store, fetch: send, now })
    }
    const isKeyed = connection.authMode === 'static'
    // A key works over MCP only for a custom service or one whose entry says so.
    if (isKeyed && entry.origin !== 'custom' && !entry.staticKey?.mcp)
      throw new Error('That service has no key-based session on this Mac.')
    if (!isKeyed && (entry.authServer || entry.rest))
      throw new Error('That service has no session on this Mac.')
    return mcpSession(connection.endpoint, authedFetch(tokens, send))
  }

  return (connection) => {
    const { id, service, authMode } = connection
    if (authMode === 'local') {
      if (!local) throw new Error('That source is not available on this computer.')
      return local.session(service)
    }
    const entry = catalog.entry(service)
    if (!entry) throw new Error('That service is not in the list any more.')
    const session = openRemote(connection, entry)
    // The token is read anew whenever the function is called, so a key that was replaced in the
    // store is picked up.
    return authMode === 'static' ? keySafeSession(session, () => store.loadTokens(id)?.accessToken) : session
  }
}
