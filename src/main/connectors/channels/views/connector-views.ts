/*
 * Turns catalog entries, connections and optional tool data into plain view objects for a page.
 * Each entry yields at most one view: nothing, a short "soon" view, or the full one, which nests
 * the key form and the connection. Only picked fields are copied, so an endpoint, a scope list or
 * a key mask reaches the page only in the form chosen here. Nothing is stored between calls.
 */
import type { ConnectorCatalogEntry, StaticKey } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { ConnectionView, ConnectorKeyView, ConnectorView } from '../../../../shared/connectors/views.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { connectUnavailable } from '../../catalog/connector-catalog.ts'
import type { ViewsInput } from '../../contract/connector-views.ts'

const NOT_AVAILABLE_YET = 'Not available yet'
/** What a page may see of a pasted key. */
const KEY_MASK = /^•{4}(?: \S{4})?$/

/**
 * A missing or malformed address gives undefined, because URL.parse returns null instead of
 * throwing. An https address comes back exactly as it was written.
 */
const httpsOnly = (address?: string) =>
  URL.parse(address ?? '')?.protocol === 'https:' ? address : undefined

function keyView(name: string, key: StaticKey): ConnectorKeyView {
  const { label, help, placeholder, fields, sendsTo = name, revoke = 'link' } = key
  return {
    label,
    help,
    sendsTo,
    revoke,
    ...presentFields({
      placeholder,
      fields: fields?.length ? fields.map((field) => ({ ...field })) : undefined,
      helpUrl: httpsOnly(key.helpUrl),
      keyPageUrl: httpsOnly(key.keyPageUrl),
    }),
  }
}

/**
 * With `['admin', 'write']` the sentence ends in "admin, write." No extra scopes means no note.
 */
function grantNote({ grantedBeyondAsk = [] }: ConnectorConnection): string | undefined {
  if (grantedBeyondAsk.length === 0) return undefined
  return `The sign-in granted more than Jarn asked for: ${grantedBeyondAsk.join(', ')}.`
}

function connectionView(
  entry: ConnectorCatalogEntry,
  connection: ConnectorConnection,
  { writesEnabled, changedTools, toolCounts }: ViewsInput,
): ConnectionView {
  const { id, readOnly, scopes, connectedAt, lastUsedAt, needsReauth = false, account, keyMask } = connection
  // The mask is checked again here: "•••• 1234" passes, while "sk_live_1234" fails the pattern and
  // is dropped, so a raw key in that field never reaches the page.
  const isKey = connection.authMode === 'static'
  return {
    id,
    readOnly,
    scopes: [...scopes],
    connectedAt,
    needsReauth,
    ...(!entry.noWrites && { writesEnabled: writesEnabled(id) }),
    ...(connection.stepUpScopes && { needsAccess: true as const }),
    ...presentFields({
      lastUsedAt,
      account,
      grantNote: grantNote(connection),
      keyMask: isKey && keyMask && KEY_MASK.test(keyMask) ? keyMask : undefined,
      toolCount: toolCounts?.get(id),
      changedTools: changedTools?.flatMap(({ connectionId, name }) => (connectionId === id ? [name] : [])),
    }),
  }
}

/** Lists the services for a page, in the order of the catalog. */
export function connectorViews(input: ViewsInput): ConnectorView[] {
  const { catalog, isBuiltIn, connections, readChoices, includeSoon, edgeExchangeReady } = input

  return catalog.flatMap((entry): ConnectorView[] => {
    const { id, name, icon, group, local, staticKey } = entry
    // Takes the first connection of the service; a second one would not be shown.
    const connection = connections.find(({ service }) => service === id)
    if (entry.hidden && !connection) return []

    const facts = { service: id, name, icon, group }
    const isUnavailable = connectUnavailable(entry) !== undefined
    // Only an explicit false counts as waiting. When `edgeExchangeReady` is absent, the entry
    // stays connectable.
    const waitsForBackend =
      !isUnavailable && entry.tokenExchange === 'jarn-edge' && edgeExchangeReady === false
    // A local source or an existing connection skips this branch, so a user can still see and
    // manage what is connected after its service becomes unavailable.
    if (!local && !connection && (isUnavailable || waitsForBackend)) {
      const soon = { ...facts, soon: true as const, ...(waitsForBackend && { soonLabel: NOT_AVAILABLE_YET }) }
      return includeSoon ? [soon] : []
    }

    const readChoice = readChoices?.[id]
    // The host is given only for servers that are neither local nor built in. The key form appears
    // only when the first auth mode is static, even if a later one is.
    return [
      {
        ...facts,
        ...(local && { local }),
        ...(entry.alwaysOn && { alwaysOn: true }),
        ...(entry.origin === 'custom' && { addedByUser: true }),
        ...presentFields({
          host: local || isBuiltIn(id) ? undefined : URL.parse(entry.endpoint)?.host,
          staticKey: entry.authModes[0] === 'static' && staticKey ? keyView(name, staticKey) : undefined,
          readChoice: readChoice && { ...readChoice },
          connection: connection && connectionView(entry, connection, input),
        }),
      },
    ]
  })
}
