import type { TokenExchangeRequest } from '../../../shared/backend/protocol/token-exchange.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorAuthMode, ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { ConnectorTokenSet } from './token-store.ts'

/** Receives the browser when the service sends it back to this computer. */
export interface LoopbackCallback {
  redirectUri: string
  /** Sets the state of the sign-in. Several sign-ins can wait on the same port. */
  expect(state: string): void
  /** Resolves with the query of the redirect. Throws `ConnectorAuthError` after the time-out. */
  wait(timeoutMs: number): Promise<URLSearchParams>
  close(): void
}

/** Throws `ConnectorAuthError` when the port is taken, unless any port will do. */
export type OpenCallback = (options?: {
  preferredPort?: number
  anyPort?: boolean
}) => Promise<LoopbackCallback>

/** Exchanges codes and refresh tokens through the backend, which holds the client secrets of some services. */
export interface TokenExchange {
  signedIn(): Promise<boolean>
  available(): Promise<boolean>
  /** Returns the service's own token reply. */
  exchange(request: TokenExchangeRequest): Promise<unknown>
}

export interface SignInRequest {
  entry: ConnectorCatalogEntry
  /** The entry's endpoint for reading only, while `readOnly`, or its usual one. */
  endpoint: string
  readOnly: boolean
  /** Asked for in place of the usual scopes, when a call needed more access. */
  scopes?: string[]
  fetch: typeof fetch
  /** Rejects for an address that is not https. */
  openBrowser(address: string): Promise<void>
  openCallback: OpenCallback
  tokenExchange?: TokenExchange
  /** Called once it is known how the user signs in. */
  onMode(mode: ConnectorAuthMode): void
  signal: AbortSignal
}

/** What a sign-in adds to the connection's record. */
type SignedInFields = 'authMode' | 'scopes'
type OptionalSignedInFields =
  | 'clientId'
  | 'issuer'
  | 'tokenEndpoint'
  | 'revocationEndpoint'
  | 'resource'
  | 'account'
  | 'grantedBeyondAsk'
  | 'tokenExchange'

export interface SignedIn {
  tokens: ConnectorTokenSet
  connection: Pick<ConnectorConnection, SignedInFields | OptionalSignedInFields>
}

/** Signs the user in to one service in the browser. Stores nothing. Throws `ConnectorAuthError`. */
export type SignIn = (request: SignInRequest) => Promise<SignedIn>
