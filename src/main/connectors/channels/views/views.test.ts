/*
 * Checks both view builders with plain objects and no mocks. The helpers fill in a connectable
 * entry and a matching connection, and each test overrides just the fields that it is about. The
 * ids and addresses are derived from one service name, so entries, connections and found servers
 * match each other without further setup.
 */
import { expect, it } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { ViewsInput } from '../../contract/connector-views.ts'
import { connectorViews } from './connector-views.ts'
import { foundServerViews } from './found-server-views.ts'

const entry = (id: string, changes: Partial<ConnectorCatalogEntry> = {}): ConnectorCatalogEntry => ({
  id,
  name: id,
  icon: id,
  group: 'planning',
  endpoint: `https://mcp.${id}.com`,
  authModes: ['dcr'],
  ...changes,
})
/**
 * The id is the service name plus "-1", so the tool data of a test must use "tracker-1" to belong
 * to this connection.
 */
const connection = (service: string, changes: Partial<ConnectorConnection> = {}): ConnectorConnection => ({
  id: `${service}-1`,
  service,
  endpoint: `https://mcp.${service}.com`,
  readOnly: true,
  authMode: 'dcr',
  scopes: [],
  connectedAt: 5,
  ...changes,
})

/**
 * Builds the view of one "tracker" entry. An empty object as `given` makes a default connection,
 * while null or nothing means not connected. The result is undefined when the entry is left out,
 * since the list is then empty.
 */
function view(
  entryChanges: Partial<ConnectorCatalogEntry>,
  given?: Partial<ConnectorConnection> | null,
  input: Partial<ViewsInput> = {},
) {
  return connectorViews({
    catalog: [entry('tracker', entryChanges)],
    isBuiltIn: () => true,
    connections: given ? [connection('tracker', given)] : [],
    writesEnabled: () => false,
    includeSoon: true,
    ...input,
  })[0]
}

it('lists a service that cannot be connected only on request, and says why', () => {
  expect(view({ hidden: true })).toBeUndefined()
  // A connection brings a hidden entry back.
  expect(view({ hidden: true }, {})).toBeDefined()
  const waiting = { awaitingVendorAllowlist: true }
  expect(view(waiting)).toEqual({
    service: 'tracker',
    name: 'tracker',
    icon: 'tracker',
    group: 'planning',
    soon: true,
  })
  expect(view(waiting, null, { includeSoon: false })).toBeUndefined()
  // Once connected, the same entry gets the full view, which has no `soon`.
  expect(view(waiting, {})?.soon).toBeUndefined()
  const exchanged = { tokenExchange: 'jarn-edge' } as const
  // Readiness is not passed here, and unknown does not count as waiting.
  expect(view(exchanged)?.soon).toBeUndefined()
  expect(view(exchanged, null, { edgeExchangeReady: false })?.soonLabel).toBe('Not available yet')
})

it('shows of a key only its mask, and who receives it', () => {
  // The help address is http and the key page is https, so just the second may survive.
  const byKey = {
    authModes: ['static' as const],
    noWrites: true,
    staticKey: { label: 'Key', help: 'Make one', helpUrl: 'http://a.com', keyPageUrl: 'https://a.com/keys' },
  }
  const key = { authMode: 'static', keyMask: '•••• 1234' } as const
  // `sendsTo` and `revoke` are not set on the key, so these are the defaults: the entry's name and
  // "link".
  expect(view(byKey, key)).toMatchObject({
    staticKey: { label: 'Key', help: 'Make one', sendsTo: 'tracker', revoke: 'link' },
    connection: { keyMask: '•••• 1234' },
  })
  expect(view(byKey)?.staticKey).toMatchObject({ keyPageUrl: 'https://a.com/keys' })
  expect(view(byKey)?.staticKey).not.toHaveProperty('helpUrl')
  // `noWrites` removes the field altogether instead of setting it to false.
  expect(view(byKey, key)?.connection).not.toHaveProperty('writesEnabled')
  // This value does not have the form of a mask, so the whole field is left out.
  expect(view(byKey, { ...key, keyMask: 'sk_live_1234' })?.connection).not.toHaveProperty('keyMask')
})

it('tells what Jarn may do with a connection, and where an added server is', () => {
  const held = [{ connectionId: 'tracker-1', service: 'tracker', name: 'tracker_add' }].map((tool) => ({
    ...tool,
    reason: 'description_changed' as const,
  }))
  // A tool count of 0 must still show up as 0, not vanish like a missing count.
  const input = { changedTools: held, toolCounts: new Map([['tracker-1', 0]]), isBuiltIn: () => false }
  expect(view({ origin: 'custom' }, { grantedBeyondAsk: ['admin'] }, input)).toMatchObject({
    addedByUser: true,
    host: 'mcp.tracker.com',
    connection: {
      writesEnabled: false,
      toolCount: 0,
      changedTools: ['tracker_add'],
      grantNote: expect.stringContaining('admin'),
    },
  })
})

it('leaves out the found servers that are connected or cannot be', () => {
  const found = (name: string, catalogId?: string) => ({
    key: `https://mcp.${name}.com`,
    url: `https://mcp.${name}.com`,
    name,
    transport: 'http' as const,
    sources: ['Cursor'],
    ...(catalogId && { catalogId }),
  })
  // One entry for each outcome: notion can be connected, importedone already is, and slack can't
  // be connected with these auth modes.
  const catalog = [
    entry('notion', { name: 'Notion', readOnlyEndpoint: 'https://mcp.notion.com/read' }),
    entry('importedone'),
    entry('slack', { authModes: ['registered'] }),
  ]
  // The found importedone has no catalog id, so it is matched by its key, which equals the entry's
  // endpoint. The one named other matches nothing and stays.
  const views = foundServerViews(
    [found('notion', 'notion'), found('importedone'), found('slack', 'slack'), found('other')],
    catalog,
    [connection('importedone')],
  )
  // Name and icon come from the catalog for notion, and from the found server and the "mcp"
  // fallback for other.
  expect(views).toEqual([
    expect.objectContaining({ name: 'Notion', icon: 'notion', service: 'notion', readOnlyAvailable: true }),
    {
      key: 'https://mcp.other.com',
      name: 'other',
      icon: 'mcp',
      host: 'mcp.other.com',
      sources: ['Cursor'],
    },
  ])
})
