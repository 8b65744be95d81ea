import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { ReauthRequired } from '../contract/errors.ts'
import type { TokenExchange } from '../contract/sign-in.ts'
import type { ConnectorTokenSet, TokenSource, TokenStore } from '../contract/token-store.ts'
import { edgeRefresh } from '../sign-in/exchange/exchanged-tokens.ts'
import { refreshTokens, revokeToken } from '../sign-in/tokens/token-request.ts'

/** A token that ends within this time may end before the request arrives. */
export const REFRESH_SKEW_MS = 60_000

interface TokenSourceDeps {
  /** As it was when the session was opened. */
  connection: ConnectorConnection
  store: TokenStore
  fetch: typeof fetch
  exchange?: TokenExchange | undefined
  /** The scopes that a refresh names. Without them the service keeps those of the sign-in. */
  refreshScope?: string
  now?: () => number
}

/** The access token of one connection, which is refreshed once for all requests that need it. */
export class ConnectionTokenSource implements TokenSource {
  readonly #deps: TokenSourceDeps
  readonly #now: () => number
  #refreshing?: Promise<ConnectorTokenSet> | undefined

  constructor(deps: TokenSourceDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
  }

  async current(): Promise<string> {
    const tokens = this.#load()
    const isEnding = tokens.expiresAt !== undefined && tokens.expiresAt - this.#now() <= REFRESH_SKEW_MS
    return (isEnding ? await this.#refresh(tokens) : tokens).accessToken
  }

  async onUnauthorized(rejected: string): Promise<string> {
    const tokens = this.#load()
    return (tokens.accessToken === rejected ? await this.#refresh(tokens) : tokens).accessToken
  }

  #load(): ConnectorTokenSet {
    const { connection, store } = this.#deps
    const tokens = store.loadTokens(connection.id)
    if (!tokens) throw this.#signedOut(null)
    return tokens
  }

  #signedOut(refused: ConnectorTokenSet | null): ReauthRequired {
    this.#deps.store.markSignedOut(this.#deps.connection.id, refused)
    return new ReauthRequired()
  }

  #refresh(previous: ConnectorTokenSet): Promise<ConnectorTokenSet> {
    this.#refreshing ??= this.#renew(previous).finally(() => {
      this.#refreshing = undefined
    })
    return this.#refreshing
  }

  async #renew(previous: ConnectorTokenSet): Promise<ConnectorTokenSet> {
    const { connection, store } = this.#deps
    let next: ConnectorTokenSet
    try {
      next = await this.#request(previous)
    } catch (error) {
      if (!(error instanceof ReauthRequired)) throw error
      const stored = store.loadTokens(connection.id)
      // Another session of the connection has used the refresh token, or the user has signed in again.
      if (stored && stored.accessToken !== previous.accessToken) return stored
      throw this.#signedOut(previous)
    }
    if (store.replaceTokens(connection.id, previous, next)) return next

    const stored = store.loadTokens(connection.id)
    if (stored) return stored
    // The user has disconnected meanwhile, and the new tokens would stay good at the service.
    const { fetch: send } = this.#deps
    void revokeToken(
      send,
      connection.revocationEndpoint,
      next.refreshToken ?? next.accessToken,
      connection.clientId,
    )
    throw new ReauthRequired()
  }

  /** Throws `ReauthRequired` when the tokens can't be refreshed. */
  async #request(previous: ConnectorTokenSet): Promise<ConnectorTokenSet> {
    const { connection, exchange, refreshScope: scope, fetch: send } = this.#deps
    const { service, authMode, clientId, tokenEndpoint, resource } = connection
    const { refreshToken } = previous
    if (authMode === 'static' || !refreshToken || !clientId) throw new ReauthRequired()
    if (connection.tokenExchange === 'jarn-edge') {
      if (!exchange) throw new Error('Jarn cannot refresh this sign-in right now.')
      return edgeRefresh(exchange, { provider: service, clientId, refreshToken, previous }, this.#now)
    }
    if (!tokenEndpoint || (!resource && authMode !== 'registered')) throw new ReauthRequired()
    const grant = { tokenEndpoint, clientId, resource, scope, refreshToken, previous }
    return refreshTokens(send, grant, this.#now)
  }
}
