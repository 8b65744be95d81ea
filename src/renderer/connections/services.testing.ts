/*
 * Builds sample data for the Connections page and answers its calls without a real main process.
 * sampleViews runs the real connectorViews over the catalog, to which it adds the local services,
 * one custom server and a few connections, so pages get views made by the same code as in the
 * program. playServices installs a fake bridge, answers the calls for the list and for found
 * servers, and returns the bridge so that a caller can go on with it.
 */
import { connectorViews } from '../../main/connectors/channels/views/connector-views.ts'
import { CONNECTOR_CATALOG } from '../../shared/connectors/catalog/catalog.ts'
import type { ConnectorConnection } from '../../shared/connectors/connection.ts'
import { THIS_COMPUTER } from '../../shared/connectors/guide/this-computer.ts'
import type { ConnectorView } from '../../shared/connectors/views.ts'
import { CONNECTORS_IPC } from '../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../shared/bridge/fake-bridge.testing.ts'

/**
 * The id is the service with -1 at the end unless changes sets another: linear gets linear-1. The
 * changed tools and tool counts below refer to connections by these ids, so they have to be
 * changed together.
 */
const connection = (service: string, changes: Partial<ConnectorConnection> = {}): ConnectorConnection => ({
  id: `${service}-1`,
  service,
  endpoint: '',
  readOnly: true,
  authMode: 'dcr',
  scopes: [],
  connectedAt: 1,
  ...changes,
})

/** What pages see of the real catalog when a few of its services are connected. */
export function sampleViews(): ConnectorView[] {
  // Each id doubles as the name with its first letter raised: files becomes Files. Only files is
  // always on and without writes.
  const local = THIS_COMPUTER.map(({ id }) => ({
    id,
    name: id.replace(/^./, (first) => first.toUpperCase()),
    icon: id === 'files' ? 'finder' : id,
    group: 'mac' as const,
    endpoint: '',
    authModes: ['local' as const],
    local: true,
    ...(id === 'files' && { alwaysOn: true, noWrites: true }),
  }))
  const own = { id: 'customgarden', name: 'Garden sensors', icon: 'mcp', origin: 'custom' as const }
  const added = { ...own, group: 'servers' as const, endpoint: 'https://mcp.garden.example/v1' }
  return connectorViews({
    catalog: [...local, ...CONNECTOR_CATALOG, { ...added, authModes: ['dcr'] }],
    // Only the garden server counts as not built in.
    isBuiltIn: (service) => service !== own.id,
    connections: [
      connection('files', { authMode: 'local' }),
      connection('messages', { authMode: 'local' }),
      connection('mail', { authMode: 'local' }),
      connection('linear', { account: 'ada@larkspur.example' }),
      connection('notion', { needsReauth: true }),
      connection('gumroad', { authMode: 'static', keyMask: '•••• 9f3a' }),
      connection('customgarden'),
    ],
    writesEnabled: () => false,
    changedTools: ['linear_save_issue', 'linear_save_comment'].map((name) => ({
      name,
      service: 'linear',
      connectionId: 'linear-1',
      reason: 'description_changed',
    })),
    toolCounts: new Map([['customgarden-1', 4]]),
    readChoices: {
      messages: { on: true, fullDiskAccess: 'denied' },
      mail: { on: true, fullDiskAccess: 'denied' },
    },
    includeSoon: true,
  })
}

/** Plays the main process for the Connections page. */
export function playServices(views: () => ConnectorView[] = sampleViews) {
  const main = installFakeBridge()
  const { connectors } = IPC_DOMAIN
  main.answer(connectors, CONNECTORS_IPC.list, views)
  main.answer(connectors, CONNECTORS_IPC.found, () => [])
  return main
}
