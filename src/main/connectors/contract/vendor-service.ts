import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { ConnectorSession } from './session.ts'
import type { SignedIn, SignIn, SignInRequest } from './sign-in.ts'
import type { TokenSource, TokenStore } from './token-store.ts'

export interface VendorSessionDeps {
  connection: ConnectorConnection
  entry: ConnectorCatalogEntry
  tokens: TokenSource
  /** For a client that refreshes its tokens by rules of its own. */
  tokenStore: TokenStore
  fetch: typeof fetch
  now(): number
}

export interface CheckedKey {
  /** What is stored. */
  secret: string
  /** Present when the key decides the address. */
  endpoint?: string
}

/** What is special about a service. */
export interface VendorService {
  /** A client of our own, for a service that has no MCP server, or none that we use. */
  session?(deps: VendorSessionDeps): ConnectorSession
  /** Takes the place of the usual sign-in, which it may call. */
  signIn?(request: SignInRequest, usual: SignIn): Promise<SignedIn>
  /** Checks a key of several values, by the ids of its fields. Throws `ConnectorAuthError`. */
  checkKey?(values: Readonly<Record<string, string>>, deps: { fetch: typeof fetch }): Promise<CheckedKey>
}

/** By the id of the catalog entry. */
export type VendorServices = ReadonlyMap<string, VendorService>
