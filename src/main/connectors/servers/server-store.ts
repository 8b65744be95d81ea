import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { CustomServerRecord } from '../../../shared/connectors/custom-server.ts'
import { CUSTOM_SERVER_PRESETS } from '../../../shared/connectors/presets.ts'
import { registeredClientId } from '../../../shared/replies/client-id.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'
import { checkServerUrl } from '../../network/server-url.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { cleanName } from './other-apps.ts'
import { safeRemoteUrl } from './server-address.ts'

const KEY = 'added-servers'
const VERSION = 1
const MAX_CUSTOM = 100

/** The catalog entry of a server that the user added, or undefined when the record is malformed. */
export function customEntry(record: CustomServerRecord | JsonObject): ConnectorCatalogEntry | undefined {
  const { id, auth, clientId } = record
  const checked = checkServerUrl(record.endpoint)
  const name = cleanName(textOr(record.name, ''))
  if (typeof id !== 'string' || !/^custom[a-z]{1,40}$/.test(id) || !name || !checked.ok) return undefined
  const preset = CUSTOM_SERVER_PRESETS.find((each) => each.id === record.preset && each.url === checked.url)
  const entry = {
    id,
    name,
    icon: preset?.icon ?? 'mcp',
    group: preset?.group ?? ('servers' as const),
    endpoint: checked.url,
    origin: 'custom' as const,
  }
  if (auth === 'oauth') return { ...entry, authModes: ['cimd', 'dcr'] }
  if (auth === 'none') return { ...entry, authModes: ['none'] }
  if (auth === 'registered') {
    const registered = registeredClientId({ registeredClientId: textOr(clientId, '') })
    if (!registered) return undefined
    const scopes = preset && { scopeSets: preset.scopeSets }
    return { ...entry, authModes: ['registered'], registeredClientId: registered, ...scopes }
  }
  if (auth !== 'static') return undefined
  const staticKey = {
    label: `Key for ${name}`,
    help: 'This server asks for a key. Paste the key its owner gave you, read only if they offer one.',
    placeholder: 'Paste the key',
    revoke: 'link' as const,
  }
  return { ...entry, authModes: ['static'], staticKey }
}

/** The catalog entry of a server that an earlier version connected from the settings of another app. */
function foundEntry(record: JsonObject): ConnectorCatalogEntry | undefined {
  const { id } = record
  const endpoint = safeRemoteUrl(record.endpoint)
  const name = cleanName(textOr(record.name, ''))
  if (typeof id !== 'string' || !/^[a-z]+$/.test(id) || !name || !endpoint) return undefined
  return { id, name, icon: 'mcp', group: 'servers', endpoint, authModes: ['cimd', 'dcr'] }
}

/** The servers beside the built-in services. Their keys and tokens are stored with the connections. */
export class ImportedServerStore {
  readonly #values: KeyValueStore

  constructor(values: KeyValueStore) {
    this.#values = values
  }

  entries(): ConnectorCatalogEntry[] {
    const { found, custom } = this.#read()
    return [
      ...found.flatMap((row) => foundEntry(row) ?? []),
      ...custom.flatMap((row) => customEntry(row) ?? []),
    ]
  }

  addCustom(record: CustomServerRecord): void {
    const { found, custom } = this.#read()
    this.#write(found, [...custom, record])
  }

  remove(service: string): void {
    const { found, custom } = this.#read()
    const others = (rows: readonly object[]) => rows.filter((row) => asObject(row)?.id !== service)
    this.#write(others(found), others(custom))
  }

  #read(): { found: JsonObject[]; custom: JsonObject[] } {
    const { servers, custom } = asObject(this.#values.get(KEY)) ?? {}
    return { found: objectsOf(servers), custom: objectsOf(custom).slice(0, MAX_CUSTOM) }
  }

  #write(servers: readonly object[], custom: readonly object[]): void {
    this.#values.set(KEY, { version: VERSION, servers, custom })
  }
}
