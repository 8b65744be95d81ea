import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { Catalog } from './catalog.ts'
import type { ConnectorSession } from './session.ts'
import type { ConnectorTool, DiscoveryStatus, ToolFilter } from './tool.ts'

/** What the listing and the calling of tools need of the connections. */
export interface ConnectionSource {
  /** The user's connections, and the local sources that are always on. */
  connections(): ConnectorConnection[]
  catalog: Catalog
  /** Opens the session on first use. Throws when the service has none. */
  session(connection: ConnectorConnection): ConnectorSession
  /** Changes whenever the connection's session is dropped. What was listed before is then out of date. */
  generation(connectionId: string): number
  dropSession(connectionId: string): void
  /** A field that is undefined is removed. */
  patch(connectionId: string, fields: Partial<ConnectorConnection>): void
  /** The hashes of the accepted descriptions, by the server's own tool names. */
  acceptedTools(connectionId: string): Readonly<Record<string, string>>
  acceptToolHash(connectionId: string, mcpName: string, hash: string): void
  /** Signs in again in the browser, with these scopes. */
  widen(connection: ConnectorConnection, scopes: string[]): Promise<ConnectorConnection>
}

/** The tools of the connected services. */
export interface ToolDirectory {
  /**
   * All tools, also those that the model may not see, in the order of the connections. With several connections
   * it waits only a short while for all of them; a slow one is left out and joins the cache when it answers.
   */
  tools(filter?: ToolFilter): Promise<ConnectorTool[]>
  status(connectionId: string): DiscoveryStatus | undefined
}
