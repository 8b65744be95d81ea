/**
 * How Jarn signs in to a service: in the browser with a client that was registered beforehand, with a client
 * that the service reads from Jarn's metadata document (cimd), or with one that it registers on request (dcr);
 * with a pasted key; not at all; or on this computer.
 */
export const CONNECTOR_AUTH_MODES = ['registered', 'cimd', 'dcr', 'static', 'none', 'local'] as const
export type ConnectorAuthMode = (typeof CONNECTOR_AUTH_MODES)[number]

/** A service that the user connected. Its tokens are kept apart, sealed. */
export interface ConnectorConnection {
  /** Kept when the user signs in to the same service again. */
  id: string
  /** The Jarn account that made the connection. Another account neither sees nor uses it. */
  owner?: string
  /** The id of the catalog entry. */
  service: string
  endpoint: string
  readOnly: boolean
  authMode: ConnectorAuthMode
  clientId?: string
  issuer?: string
  tokenEndpoint?: string
  revocationEndpoint?: string
  /** What the tokens are for, as the sign-in server names it. */
  resource?: string
  scopes: string[]
  account?: string
  /** 0 for a source that is always on. */
  connectedAt: number
  lastUsedAt?: number
  /** The masked form of a pasted key. */
  keyMask?: string
  needsReauth?: boolean
  /** The wider scopes that a call asked for. */
  stepUpScopes?: string[]
  /** The scopes that were granted although nobody asked for them. */
  grantedBeyondAsk?: string[]
  /** Codes and refresh tokens go through the backend, which holds the client secret. */
  tokenExchange?: 'jarn-edge'
}
