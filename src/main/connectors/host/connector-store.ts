import { isDeepStrictEqual } from 'node:util'
import type { Secrets } from '../../../platform/secrets.ts'
import { CONNECTOR_AUTH_MODES, type ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { asObject, oneOf, parseJson } from '../../../shared/util/json.ts'
import { definedFields, listOf, objectsOf } from '../../../shared/util/present.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { SecureStorageUnavailable } from '../contract/errors.ts'
import type { ConnectorTokenSet, TokenStore } from '../contract/token-store.ts'

const CONNECTIONS = 'connections'
const TURNED_OFF = 'turned-off'
const tokensKey = (id: string) => `tokens-${id}`
const toolsKey = (id: string) => `tools-${id}`

const isText = (value: unknown) => typeof value === 'string' && value !== ''

const isConnection = (row: Partial<ConnectorConnection>): row is ConnectorConnection =>
  [row.id, row.service, row.endpoint].every(isText) &&
  oneOf(CONNECTOR_AUTH_MODES, row.authMode) !== undefined &&
  Array.isArray(row.scopes) &&
  typeof row.connectedAt === 'number'

interface ConnectorStoreDeps {
  values: KeyValueStore
  secrets: Secrets
  /** The id of the Jarn account that is signed in. */
  owner?(): string | undefined
}

/** The user's connections, their sealed tokens, and the tool descriptions that the user accepted. */
export class ConnectorStore implements TokenStore {
  readonly #values: KeyValueStore
  readonly #secrets: Secrets
  readonly #owner: () => string | undefined

  constructor({ values, secrets, owner = () => undefined }: ConnectorStoreDeps) {
    this.#values = values
    this.#secrets = secrets
    this.#owner = owner
  }

  /** The connections of the account that is signed in. */
  list(): ConnectorConnection[] {
    const current = this.#owner()
    return this.#all().filter(({ owner }) => owner === current)
  }

  /** Also finds a connection of another account, whose call may still be under way. */
  get(id: string): ConnectorConnection | undefined {
    return this.#all().find((connection) => connection.id === id)
  }

  byService(service: string): ConnectorConnection | undefined {
    return this.list().find((connection) => connection.service === service)
  }

  /** Whether another connection, also of another Jarn account, lives on the consent that the user gave for this one. */
  sharesConsent({ id, revocationEndpoint, clientId, account }: ConnectorConnection): boolean {
    return this.#all().some(
      (other) =>
        other.id !== id &&
        other.revocationEndpoint === revocationEndpoint &&
        other.clientId === clientId &&
        other.account === account,
    )
  }

  upsert(connection: ConnectorConnection): void {
    const rest = this.#all().filter(({ id }) => id !== connection.id)
    this.#values.set(CONNECTIONS, [...rest, definedFields({ ...connection, owner: this.#owner() })])
  }

  /** A field that is undefined is removed. Does nothing for an unknown connection. */
  patch(id: string, fields: Partial<ConnectorConnection>): void {
    const patched = this.#all().map((connection) =>
      connection.id === id ? definedFields({ ...connection, ...fields }) : connection,
    )
    this.#values.set(CONNECTIONS, patched)
  }

  /** Removes the connection with its tokens and accepted descriptions. */
  remove(id: string): void {
    this.#values.delete(tokensKey(id))
    this.#values.delete(toolsKey(id))
    this.#values.set(
      CONNECTIONS,
      this.#all().filter((connection) => connection.id !== id),
    )
  }

  /** The sources on this computer that the user has disconnected. */
  turnedOff(): string[] {
    return listOf(this.#values.get(TURNED_OFF)).filter((id) => typeof id === 'string')
  }

  setTurnedOff(service: string, isOff: boolean): void {
    const others = this.turnedOff().filter((id) => id !== service)
    this.#values.set(TURNED_OFF, isOff ? [...others, service] : others)
  }

  canSealSecrets(): boolean {
    return this.#secrets.available()
  }

  loadTokens(connectionId: string): ConnectorTokenSet | null {
    const sealed = this.#values.get(tokensKey(connectionId))
    if (typeof sealed !== 'string') return null
    if (!this.#secrets.available()) throw new SecureStorageUnavailable()
    try {
      const tokens = asObject(parseJson(this.#secrets.unseal(Buffer.from(sealed, 'base64'))))
      return isText(tokens?.accessToken) ? (tokens as unknown as ConnectorTokenSet) : null
    } catch {
      // The key that sealed them is gone, so the user has to sign in again.
      return null
    }
  }

  /** Throws `SecureStorageUnavailable`, and then keeps what was stored. */
  saveTokens(connectionId: string, tokens: ConnectorTokenSet): void {
    let sealed: Uint8Array
    try {
      if (!this.#secrets.available()) throw new SecureStorageUnavailable()
      sealed = this.#secrets.seal(JSON.stringify(tokens))
    } catch {
      throw new SecureStorageUnavailable()
    }
    this.#values.set(tokensKey(connectionId), Buffer.from(sealed).toString('base64'))
  }

  replaceTokens(connectionId: string, previous: ConnectorTokenSet, next: ConnectorTokenSet): boolean {
    if (!this.#stillHas(connectionId, previous)) return false
    this.saveTokens(connectionId, next)
    return true
  }

  markSignedOut(connectionId: string, refused: ConnectorTokenSet | null): void {
    if (this.#stillHas(connectionId, refused)) this.patch(connectionId, { needsReauth: true })
  }

  acceptedTools(connectionId: string): Readonly<Record<string, string>> {
    return (asObject(this.#values.get(toolsKey(connectionId))) ?? {}) as Record<string, string>
  }

  acceptToolHash(connectionId: string, mcpName: string, hash: string): void {
    this.#values.set(toolsKey(connectionId), { ...this.acceptedTools(connectionId), [mcpName]: hash })
  }

  #all(): ConnectorConnection[] {
    return objectsOf(this.#values.get(CONNECTIONS)).flatMap((row) => (isConnection(row) ? [row] : []))
  }

  #stillHas(connectionId: string, tokens: ConnectorTokenSet | null): boolean {
    return this.get(connectionId) !== undefined && isDeepStrictEqual(this.loadTokens(connectionId), tokens)
  }
}
