/** The secrets of a connection. They never reach a page or a log. */
export interface ConnectorTokenSet {
  /** A pasted key stands here too. */
  accessToken: string
  tokenType: 'Bearer'
  refreshToken?: string
  /** Absent when the server named no lifetime: the token is then used until it is refused. */
  expiresAt?: number
  scope?: string
  /** The workspace that the token belongs to. */
  account?: string
  /** Came with a dynamic registration. Every refresh sends it. */
  clientSecret?: string
}

/**
 * The tokens as the sessions use them. A refresh can end after the user has disconnected or signed in again, so
 * both changes take the token set that it began with and do nothing once another one is stored.
 */
export interface TokenStore {
  /** Returns null when none are stored. Throws `SecureStorageUnavailable` while they can't be unsealed. */
  loadTokens(connectionId: string): ConnectorTokenSet | null
  /** Returns whether the new tokens were stored. */
  replaceTokens(connectionId: string, previous: ConnectorTokenSet, next: ConnectorTokenSet): boolean
  /** Marks the connection as signed out. */
  markSignedOut(connectionId: string, refused: ConnectorTokenSet | null): void
}

/** The access token of one connection. */
export interface TokenSource {
  current(): Promise<string>
  /** Takes the token that the service refused, and returns the one to try next. */
  onUnauthorized(rejected: string): Promise<string>
}
