import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import type { AppWindow } from '../../platform/windows.ts'
import type { ConnectorCatalogEntry } from '../../shared/connectors/catalog-entry.ts'
import { CONNECTORS_IPC } from '../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IslandState } from '../../shared/island/state.ts'
import type { Account } from '../account/install.ts'
import { createEdgeAccess } from '../backend/call-frame.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import { guardedFetch } from '../network/guarded-fetch.ts'
import { LOOPBACK_HOSTS } from '../network/private-address.ts'
import type { Storage } from '../storage/install.ts'
import { track } from '../telemetry/analytics/track.ts'
import { ParkedConnectorAsks } from './asks/parked-asks.ts'
import { createServiceRequests } from './asks/service-requests.ts'
import { CONNECTOR_CATALOG } from './catalog/built-in/services.ts'
import { createCatalog } from './catalog/connector-catalog.ts'
import { type ConnectorIpcDeps, registerConnectorIpc } from './channels/register-connector-ipc.ts'
import type { AddedServers } from './contract/added-servers.ts'
import type { Catalog } from './contract/catalog.ts'
import type { ConnectorHost } from './contract/connector-host.ts'
import type { LocalSources } from './contract/local-sources.ts'
import type { OpenCallback, TokenExchange } from './contract/sign-in.ts'
import type { ConnectionSource, ToolDirectory } from './contract/tool-directory.ts'
import type { VendorServices } from './contract/vendor-service.ts'
import type { WriteGate } from './contract/write-gate.ts'
import { Connections, type ConnectionsDeps } from './host/connections.ts'
import { ConnectorStore } from './host/connector-store.ts'
import { createOpenSession, type OpenSessionDeps } from './host/open-session.ts'
import { SafeConnectorHost, type ToolUse } from './host/safe-host.ts'
import { createServiceRead } from './host/service-read.ts'
import { createPastedKeys, type PastedKeysDeps } from './keys/pasted-keys.ts'
import { ConnectorSafetyStore } from './writes/safety-store.ts'
import { WriteConfirmations } from './writes/write-confirmations.ts'

interface ConnectorsDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'network' | 'os' | 'secrets'>
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Pick<Account, 'auth'>
  mailbox: TaskMailbox
  surfaces: {
    getCharacterWindow(): AppWindow | null
    getIslandWindow(): AppWindow | null
    updateIsland(patch: IslandState): void
    showIsland(options: { reason: string }): unknown
  }
}

/** What the folders beside this file supply. */
export interface ConnectorParts
  extends Pick<ConnectionsDeps, 'signIn' | 'revokeToken'>,
    Pick<OpenSessionDeps, 'mcpSession' | 'tokenSource' | 'authedFetch'>,
    Pick<PastedKeysDeps, 'probe' | 'problem'>,
    Pick<ConnectorIpcDeps, 'views' | 'foundViews' | 'openFullDiskAccess'> {
  openCallback: OpenCallback
  tokenExchange: TokenExchange
  vendors: VendorServices
  local?: LocalSources
  localEntries: readonly ConnectorCatalogEntry[]
  /** The servers that the user added or connected from another app. */
  addedEntries(): readonly ConnectorCatalogEntry[]
  addedServers(deps: { host: ConnectorHost; catalog: Catalog }): AddedServers
  toolDirectory(source: ConnectionSource): ToolDirectory
  toolUse(deps: { source: ConnectionSource; host: ConnectorHost; gate: WriteGate }): ToolUse
  serviceName(entry: ConnectorCatalogEntry | undefined, toolName: string): string
  runAsk(host: ConnectorHost, parked: ParkedConnectorAsks): ConnectorIpcDeps['runAsk']
  /** Takes a sign-in address in place of the browser, in a debugging run. */
  takeSignInAddress(address: string): boolean
}

/** The services that the user connects: signing in to them, reading from them, and changing them after a yes. */
export function installConnectors(deps: ConnectorsDeps, parts: ConnectorParts) {
  const { platform, lifecycle, config, storage, account, mailbox, surfaces } = deps
  const { application, messages, network, os, secrets } = platform
  const { vendors, local, tokenExchange } = parts
  const values = storage.openStore('connectors')
  const store = new ConnectorStore({ values, secrets })
  const catalog = createCatalog([...CONNECTOR_CATALOG, ...parts.localEntries], parts.addedEntries)
  const safety = new ConnectorSafetyStore({
    storagePath: join(application.paths.userData, 'connector-changes.json'),
  })

  /** An added server can name any address, so its requests are kept out of the user's own network. */
  function fetchFor({ id, endpoint }: ConnectorCatalogEntry): typeof fetch {
    if (catalog.isBuiltIn(id)) return network.fetch
    return guardedFetch(network, { allowLoopback: LOOPBACK_HOSTS.includes(new URL(endpoint).hostname) })
  }

  const connections = new Connections({
    ...{ store, catalog, vendors, tokenExchange, fetchFor, track },
    ...(local && { local }),
    signIn: parts.signIn,
    revokeToken: parts.revokeToken,
    openCallback: parts.openCallback,
    async openBrowser(address) {
      if (new URL(address).protocol !== 'https:') throw new Error('Jarn only opens secure sign-in pages.')
      if (!parts.takeSignInAddress(address)) await os.openAddress(address)
    },
    keys: createPastedKeys({ vendors, fetchFor, probe: parts.probe, problem: parts.problem }),
    openSession: createOpenSession({ ...parts, store, catalog, fetchFor }),
  })
  const gate = new WriteConfirmations({
    mailbox,
    store: safety,
    serviceName: (service, toolName) => parts.serviceName(catalog.entry(service), toolName),
    present(card) {
      surfaces.updateIsland({ writeConfirm: card })
      if (!card) return
      surfaces.showIsland({ reason: 'write card' })
      if (!surfaces.getIslandWindow()) throw new Error('The island is not there.')
    },
  })
  const host: ConnectorHost = new SafeConnectorHost({
    connections,
    safety,
    tokenExchange,
    directory: parts.toolDirectory(connections),
    toolsOver: (safeHost) => parts.toolUse({ source: connections, host: safeHost, gate }),
  })

  const parked = new ParkedConnectorAsks()
  const requests = createServiceRequests({ values, backend: createEdgeAccess(config, account.auth) })
  lifecycle.onStart('connectors', () => {
    registerConnectorIpc({
      ...{ messages, host, catalog, gate, parked, requests },
      ...(local && { local }),
      servers: parts.addedServers({ host, catalog }),
      views: parts.views,
      foundViews: parts.foundViews,
      openFullDiskAccess: parts.openFullDiskAccess,
      runAsk: parts.runAsk(host, parked),
      account: async () => (await account.auth.sessions.read())?.user.id,
      onResume: (event) =>
        emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.connectors, CONNECTORS_IPC.resume, event),
    })
    void requests.flush()
  })
  lifecycle.onCleanUp('will-quit', 'connectors', () => gate.dispose())

  return {
    host,
    connections: async () => host.connections(),
    catalogName: (service: string) => host.entry(service)?.name,
    serviceRead: createServiceRead(host),
  }
}
