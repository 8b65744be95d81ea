/*
 * Turns a request to connect a service into a stored connection, hands out the session of each
 * connection, and takes both down again. A connect picks its route from the catalog entry: a
 * source on this computer, a pasted key, no sign-in, or a sign-in in the browser. The routes that
 * succeed end in `#keep`, which writes to the store and then drops the session, so that the next
 * one is opened from the new record. Sessions, generations and waiting sign-ins live only in
 * memory, keyed by connection id or by service.
 */
import { randomUUID } from 'node:crypto'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorAuthMode, ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { definedFields, presentFields } from '../../../shared/util/present.ts'
import { connectUnavailable } from '../catalog/connector-catalog.ts'
import type { Catalog } from '../contract/catalog.ts'
import type { ConnectOptions } from '../contract/connector-host.ts'
import { ConnectorAuthError, SecureStorageUnavailable } from '../contract/errors.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import type { ConnectorSession } from '../contract/session.ts'
import type { SignIn, SignInRequest } from '../contract/sign-in.ts'
import type { ConnectorTokenSet } from '../contract/token-store.ts'
import type { ConnectionSource } from '../contract/tool-directory.ts'
import type { CheckedKey, VendorServices } from '../contract/vendor-service.ts'
import { keyMask } from '../keys/key-mask.ts'
import type { ConnectorStore } from './connector-store.ts'
import { type Track, withSignInReports } from './sign-in-reports.ts'

/** What the connections need of the pasted keys. */
interface PastedKeys {
  /** Throws `ConnectorAuthError` for a key that does not work. */
  check(entry: ConnectorCatalogEntry, pasted: string): Promise<CheckedKey>
  /** Asks the service to revoke the key, where it can. Never rejects. */
  revoke(entry: ConnectorCatalogEntry, secret: string): Promise<unknown>
}

export interface ConnectionsDeps
  extends Pick<SignInRequest, 'openBrowser' | 'openCallback' | 'tokenExchange'> {
  store: ConnectorStore
  catalog: Catalog
  local?: LocalSources
  vendors: VendorServices
  keys: PastedKeys
  /**
   * The general sign-in. A vendor with a sign-in of its own gets this one as its second argument.
   */
  signIn: SignIn
  /** Never rejects. */
  revokeToken(connection: ConnectorConnection, token: string): Promise<void>
  openSession(connection: ConnectorConnection): ConnectorSession
  /** The `fetch` for one service's servers. */
  fetchFor(entry: ConnectorCatalogEntry): typeof fetch
  track: Track
  now?: () => number
}

/**
 * Derived from the service, so the id stays the same from call to call although nothing is stored:
 * the service `notes` gives `always-on-notes`.
 */
const alwaysOnConnectionId = (service: string) => `always-on-${service}`

/** The user's connections: how they come about, the session that each one has open, and how they end. */
export class Connections implements ConnectionSource {
  readonly catalog: Catalog
  readonly #deps: ConnectionsDeps
  readonly #now: () => number
  readonly #sessions = new Map<string, ConnectorSession>()
  /**
   * How often each connection's session was dropped. Entries are never removed, so the number only
   * grows while this object lives, and work begun under an older number can be told apart.
   */
  readonly #generations = new Map<string, number>()
  /** The sign-ins that wait for the browser, by service. */
  readonly #signIns = new Map<string, AbortController>()

  constructor(deps: ConnectionsDeps) {
    this.#deps = deps
    this.catalog = deps.catalog
    this.#now = deps.now ?? Date.now
  }

  connections(): ConnectorConnection[] {
    // A source that this computer no longer has may still be stored.
    const stored = this.#deps.store
      .list()
      .filter(({ authMode, service }) => authMode !== 'local' || this.catalog.entry(service))
    if (!this.#deps.local) return stored
    // An always-on source counts as connected without a stored row. These rows are rebuilt at each
    // call, and a stored connection of the same service takes precedence, so that the service
    // isn't listed twice.
    const standing = this.catalog
      .entries()
      .filter(({ id, local, alwaysOn }) => local && alwaysOn && !stored.some(({ service }) => service === id))
      .map(
        ({ id, endpoint }): ConnectorConnection => ({
          id: alwaysOnConnectionId(id),
          service: id,
          endpoint,
          readOnly: true,
          authMode: 'local',
          scopes: [],
          connectedAt: 0,
        }),
      )
    return [...stored, ...standing]
  }

  connect(service: string, options: ConnectOptions = {}): Promise<ConnectorConnection> {
    const entry = this.catalog.entry(service)
    // The check for an unknown service sits inside the callback, so its error arises within
    // `withSignInReports`, as for other failed attempts. Only the browser route uses `onMode`.
    return withSignInReports(this.#deps, entry, (onMode) => {
      if (!entry) throw new ConnectorAuthError(`Jarn does not know how to connect ${service}.`, 'unsupported')
      return this.#connectService(entry, options, onMode)
    })
  }

  /**
   * Returns false if no sign-in was waiting for this service.
   */
  cancelConnect(service: string): boolean {
    return this.#cancelSignIn(service, 'Sign-in was cancelled.')
  }

  /** Ends what the last account left open. A sign-in in the browser would otherwise connect the next one. */
  accountChanged(): void {
    // Stored connections and their tokens stay as they are. The loop runs over a copy of the ids,
    // because each round deletes its own entry.
    for (const id of [...this.#sessions.keys()]) this.dropSession(id)
    for (const service of [...this.#signIns.keys()])
      this.#cancelSignIn(service, 'You switched Jarn accounts.')
  }

  /** Signs out of the service as far as it lets us, and forgets the connection. */
  async disconnect(connectionId: string): Promise<void> {
    const { store, keys, revokeToken } = this.#deps
    const connection = store.get(connectionId)
    // A standing always-on connection isn't in the store, so a disconnect of it ends here.
    if (!connection) return
    // A sign-in that is still waiting could otherwise store the service again after its removal.
    this.#cancelSignIn(connection.service, 'Sign-in was cancelled.')
    const entry = this.catalog.entry(connection.service)
    // Must be read before `store.remove`, which deletes the tokens together with the connection.
    const tokens = this.#tokensOf(connectionId)
    // The connection goes first, so that a call or a refresh that is under way can't bring it back.
    store.remove(connectionId)
    // Remembers the user's choice for a source on this computer. `#enableLocal` takes the mark
    // away again.
    if (entry?.local) store.setTurnedOff(entry.id, true)
    this.dropSession(connectionId)
    if (!tokens) return
    // A pasted key is revoked through its catalog entry, so nothing is sent for a service that has
    // left the catalog. For the other modes the refresh token is preferred, and the access token
    // stands in if there is none.
    if (connection.authMode !== 'static') {
      // With one of its tokens, Google revokes the user's whole consent.
      if (!store.sharesConsent(connection))
        await revokeToken(connection, tokens.refreshToken ?? tokens.accessToken)
    } else if (entry) await keys.revoke(entry, tokens.accessToken)
  }

  isTurnedOff(service: string): boolean {
    return this.#deps.store.turnedOff().includes(service)
  }

  /**
   * Opens the session at first use and returns the same one until `dropSession`. It is found by id
   * alone, so a changed record with the same id still gets the session that was opened with the
   * earlier record. If opening throws, nothing is kept and the next call tries again.
   */
  session(connection: ConnectorConnection): ConnectorSession {
    const open = this.#sessions.get(connection.id) ?? this.#deps.openSession(connection)
    this.#sessions.set(connection.id, open)
    return open
  }

  /**
   * Raises the generation even if no session was open: the first drop takes it from 0 to 1. The
   * session leaves the map before it closes, so a call that comes meanwhile gets a new one. Nobody
   * waits for the closing, and a rejection of it is ignored.
   */
  dropSession(connectionId: string): void {
    const session = this.#sessions.get(connectionId)
    this.#sessions.delete(connectionId)
    this.#generations.set(connectionId, this.generation(connectionId) + 1)
    session?.close().catch(() => {})
  }

  generation(connectionId: string): number {
    return this.#generations.get(connectionId) ?? 0
  }

  patch(connectionId: string, fields: Partial<ConnectorConnection>): void {
    this.#deps.store.patch(connectionId, fields)
  }

  acceptedTools(connectionId: string): Readonly<Record<string, string>> {
    return this.#deps.store.acceptedTools(connectionId)
  }

  acceptToolHash(connectionId: string, mcpName: string, hash: string): void {
    this.#deps.store.acceptToolHash(connectionId, mcpName, hash)
  }

  /**
   * Connects again with the same read-only choice. The scopes given here take the place of those
   * from `#missedScopes`, so the caller has to pass the whole set, not just the additions.
   */
  widen({ service, readOnly }: ConnectorConnection, scopes: string[]): Promise<ConnectorConnection> {
    return this.connect(service, { readOnly, scopes })
  }

  async #connectService(
    entry: ConnectorCatalogEntry,
    options: ConnectOptions,
    onMode: (mode: ConnectorAuthMode) => void,
  ): Promise<ConnectorConnection> {
    const unavailable = connectUnavailable(entry)
    if (unavailable) throw new ConnectorAuthError(unavailable, 'unsupported')
    if (entry.local) return this.#enableLocal(entry, options)
    // Only the first mode decides the route.
    const [mode] = entry.authModes
    if (mode === 'static') return this.#connectWithKey(entry, options)
    // Needs no tokens, so the record alone is stored. A service from elsewhere than `custom` with
    // this mode is refused below, as is one with an empty list of modes.
    if (mode === 'none' && entry.origin === 'custom')
      return this.#keep(entry, { authMode: 'none', scopes: [], readOnly: this.#readOnly(entry, options) })
    if (!mode || mode === 'none')
      throw new ConnectorAuthError(`Jarn does not know how to connect ${entry.name}.`, 'unsupported')
    return this.#signIn(entry, options, onMode)
  }

  async #enableLocal(entry: ConnectorCatalogEntry, options: ConnectOptions): Promise<ConnectorConnection> {
    const { local } = this.#deps
    if (!local)
      throw new ConnectorAuthError(`${entry.name} is not available on this computer.`, 'unsupported')
    // Comes first, so that a failure leaves the turned-off mark and the stored connection as they
    // were.
    await local.enable(entry.id, options)
    this.#deps.store.setTurnedOff(entry.id, false)
    return this.#keep(entry, { authMode: 'local', scopes: [], readOnly: this.#readOnly(entry, options) })
  }

  async #connectWithKey(
    entry: ConnectorCatalogEntry,
    { secret: pasted = '' }: ConnectOptions,
  ): Promise<ConnectorConnection> {
    const { keys, store } = this.#deps
    const key = pasted.trim()
    if (!key) throw new ConnectorAuthError(`Paste a key to connect ${entry.name}.`, 'unsupported')
    // Asked before the key is checked, since a key that can't be sealed couldn't be kept anyway.
    if (!store.canSealSecrets()) throw new SecureStorageUnavailable()
    // The secret that comes back is what gets stored, while the mask is made from the key that the
    // user pasted. An endpoint found by the check replaces the one in the catalog.
    const { secret, endpoint } = await keys.check(entry, key)
    return this.#keep(
      entry,
      {
        authMode: 'static',
        scopes: [],
        readOnly: true,
        keyMask: keyMask(key),
        ...(endpoint && { endpoint }),
      },
      { accessToken: secret, tokenType: 'Bearer' },
    )
  }

  async #signIn(
    entry: ConnectorCatalogEntry,
    options: ConnectOptions,
    onMode: (mode: ConnectorAuthMode) => void,
  ): Promise<ConnectorConnection> {
    const { store, vendors, openBrowser, openCallback, tokenExchange, fetchFor } = this.#deps
    if (!store.canSealSecrets()) throw new SecureStorageUnavailable()
    // A service has at most one waiting sign-in, so the older one is aborted before the new
    // controller takes its place.
    this.#cancelSignIn(entry.id, 'A newer sign-in replaced this one.')
    const cancel = new AbortController()
    this.#signIns.set(entry.id, cancel)
    try {
      const readOnly = this.#readOnly(entry, options)
      // The read-only endpoint is used only for a read-only connection whose entry has one.
      // Otherwise the normal endpoint applies.
      const endpoint = (readOnly && entry.readOnlyEndpoint) || entry.endpoint
      const request: SignInRequest = {
        entry,
        endpoint,
        readOnly,
        openBrowser,
        openCallback,
        onMode,
        ...presentFields({ scopes: options.scopes ?? this.#missedScopes(entry, readOnly) }),
        ...(tokenExchange && { tokenExchange }),
        fetch: fetchFor(entry),
        signal: cancel.signal,
      }
      const vendor = vendors.get(entry.id)
      // The general sign-in runs if the vendor has none of its own, and also if the vendor's
      // function returns nothing for this request.
      const signedIn = vendor?.signIn?.(request, this.#deps.signIn) ?? this.#deps.signIn(request)
      const { tokens, connection } = await signedIn
      // A sign-in can still finish after it was cancelled. This throws the reason given to
      // `abort`, so that a disconnect or a change of account isn't undone by a late result.
      cancel.signal.throwIfAborted()
      return this.#keep(entry, { ...connection, endpoint, readOnly }, tokens)
    } finally {
      // After a replacement the map holds the newer controller, which has to stay so that the
      // newer sign-in can be cancelled.
      if (this.#signIns.get(entry.id) === cancel) this.#signIns.delete(entry.id)
    }
  }

  #cancelSignIn(service: string, why: string): boolean {
    const waiting = this.#signIns.get(service)
    waiting?.abort(new ConnectorAuthError(why, 'cancelled'))
    return this.#signIns.delete(service)
  }

  /** The scopes of the connection, with those that a call has missed. */
  #missedScopes({ id, scopeSets }: ConnectorCatalogEntry, readOnly: boolean): string[] | undefined {
    // With the scopes `a`, the missed scope `c` and the write scope `b`, the result is `a, b, c`
    // when changes are wanted and `a, c` when only reading. Without missed scopes it is undefined,
    // and the request then names none.
    const { scopes = [], stepUpScopes } = this.#deps.store.byService(id) ?? {}
    const changes = (!readOnly && scopeSets?.write) || []
    return stepUpScopes && [...new Set([...scopes, ...changes, ...stepUpScopes])]
  }

  /**
   * An explicit choice wins, then that of the earlier connection. With neither, the connection
   * only reads.
   */
  #readOnly(entry: ConnectorCatalogEntry, options: ConnectOptions): boolean {
    return options.readOnly ?? this.#deps.store.byService(entry.id)?.readOnly ?? true
  }

  #tokensOf(connectionId: string): ConnectorTokenSet | null {
    try {
      return this.#deps.store.loadTokens(connectionId)
    } catch {
      // They can't be revoked while they can't be read.
      return null
    }
  }

  /** Stores the connection in place of the service's earlier one. Its next call opens a new session. */
  #keep(
    entry: ConnectorCatalogEntry,
    fields: Pick<ConnectorConnection, 'authMode' | 'scopes' | 'readOnly'> & Partial<ConnectorConnection>,
    tokens?: ConnectorTokenSet,
  ): ConnectorConnection {
    const { store } = this.#deps
    // Reusing the id keeps the accepted tool descriptions attached, since they are stored under
    // it. Besides the id, only `lastUsedAt` is carried over, so marks such as `needsReauth` end
    // here unless `fields` sets them.
    const earlier = store.byService(entry.id)
    const connection: ConnectorConnection = definedFields({
      endpoint: entry.endpoint,
      ...fields,
      id: earlier?.id ?? randomUUID(),
      service: entry.id,
      connectedAt: this.#now(),
      lastUsedAt: earlier?.lastUsedAt,
    })
    // Tokens go first: if they can't be sealed this throws, and the earlier record stays
    // untouched.
    if (tokens) store.saveTokens(connection.id, tokens)
    store.upsert(connection)
    this.dropSession(connection.id)
    return connection
  }
}
