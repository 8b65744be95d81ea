/*
 * Wires the connected services together and returns the functions through which the rest of the
 * app uses them. The stores and the catalog come first, then the connections that sign in and open
 * sessions with them, and then one host that joins those connections with the safety store and the
 * write confirmations. Start-up registers the looks and the page channels over that same host. An
 * ask from a page passes two checks and the local answers before runConnectorAsk takes it. Many
 * parts receive functions instead of values, because the account, the added servers and the
 * windows can change after installation.
 */
import type { Platform } from '../../platform/platform.ts'
import { toolSucceeds } from '../../platform/tool-output.ts'
import type { AppWindow } from '../../platform/windows.ts'
import type { ConnectorAskResult } from '../../shared/connectors/asks.ts'
import { CONNECTOR_CATALOG } from '../../shared/connectors/catalog/catalog.ts'
import type { ConnectorCatalogEntry } from '../../shared/connectors/catalog-entry.ts'
import { CONNECTORS_IPC } from '../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IslandState } from '../../shared/island/state.ts'
import type { Account } from '../account/install.ts'
import { createEdgeAccess } from '../backend/call-frame.ts'
import { type DesktopConfig, siteUrlOf } from '../config/configuration.ts'
import type { FolderReader } from '../desktop/folder-reader.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { perAccount } from '../lifecycle/kept.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import { guardedFetch } from '../network/guarded-fetch.ts'
import { LOOPBACK_HOSTS } from '../network/private-address.ts'
import type { Storage } from '../storage/install.ts'
import { track } from '../telemetry/analytics/track.ts'
import { hasCloudFolder } from './asks/cloud-folder.ts'
import { isKeptElsewhere } from './asks/kept-elsewhere.ts'
import { ParkedConnectorAsks } from './asks/parked-asks.ts'
import { createLookAnswer } from './asks/run/look-answer.ts'
import type { ConnectorAskDeps } from './asks/run/run.ts'
import { runConnectorAsk } from './asks/run/run-connector-ask.ts'
import { ConnectorLatency } from './asks/service-latency.ts'
import { createServiceRequests } from './asks/service-requests.ts'
import { createCatalog } from './catalog/connector-catalog.ts'
import { withRegisteredClients } from './catalog/registered-clients.ts'
import {
  type BenchDeps,
  type BenchReadRequest,
  benchConnectorList,
  benchConnectorRead,
  benchConnectorTools,
} from './channels/bench/bench-reads.ts'
import { registerConnectorIpc } from './channels/register-connector-ipc.ts'
import type { RunConnectorAsk } from './channels/running-asks.ts'
import { connectorViews } from './channels/views/connector-views.ts'
import { foundServerViews } from './channels/views/found-server-views.ts'
import type { ConnectorHost } from './contract/connector-host.ts'
import type { LocalSources } from './contract/local-sources.ts'
import type { ConnectorTool } from './contract/tool.ts'
import { createAskCalls } from './host/ask-calls.ts'
import { Connections } from './host/connections.ts'
import { ConnectorStore } from './host/connector-store.ts'
import { createOpenSession } from './host/open-session.ts'
import { SafeConnectorHost } from './host/safe-host.ts'
import { createServiceRead } from './host/service-read.ts'
import { createConnectorWarm } from './host/tool-warm-up.ts'
import { createPastedKeys } from './keys/pasted-keys.ts'
import { offeredSources } from './local/offered-sources.ts'
import { LOCAL_SOURCE_TOOLS } from './local/tools/tools.ts'
import { type LookDeps, registerServiceLooks } from './looks/register-looks.ts'
import { createAddedServers } from './servers/added-servers.ts'
import { ImportedServerStore } from './servers/server-store.ts'
import { VENDORS } from './services/vendors.ts'
import { authedFetch } from './sessions/authed-fetch.ts'
import { ConnectionTokenSource } from './sessions/connection-token-source.ts'
import { McpSession } from './sessions/mcp-session.ts'
import { mcpProbe } from './sign-in/discovery/mcp-probe.ts'
import { jarnEdgeTokenExchange } from './sign-in/exchange/backend-exchange.ts'
import { keyCheckProblem } from './sign-in/key-check.ts'
import { createLoopbackCallbacks } from './sign-in/loopback/open-callback.ts'
import { createSignIn } from './sign-in/sign-in.ts'
import { takeSignInAddress } from './sign-in/sink/sign-in-sink.ts'
import { revokeToken } from './sign-in/tokens/token-request.ts'
import { ToolCache } from './tools/listing/tool-cache.ts'
import { spokenServiceName } from './tools/names/service-names.ts'
import { createToolUse } from './tools/tool-use.ts'
import { ConnectorSafetyStore } from './writes/safety-store.ts'
import { WriteConfirmations } from './writes/write-confirmations.ts'

const FULL_DISK_ACCESS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_AllFiles'
/** Leaves the start of a recording undisturbed. */
const WARM_DEFER_MS = 300

/**
 * What the app hands over at installation. Without `local`, each `...(local && { … })` below
 * spreads undefined, which adds no key at all, so the receiver sees the option as absent.
 */
interface ConnectorsDeps {
  platform: Pick<Platform, 'messages' | 'network' | 'os' | 'secrets'>
  lifecycle: Lifecycle
  config: DesktopConfig
  storage: Storage
  account: Pick<Account, 'auth'>
  /** True in a release, whose sign-ins always open the browser. */
  releaseLocked: boolean
  mailbox: TaskMailbox
  /**
   * The windows are read through getters at the moment of use, since either can be null at that
   * time.
   */
  surfaces: {
    getCharacterWindow(): AppWindow | null
    getIslandWindow(): AppWindow | null
    updateIsland(patch: IslandState): void
    showIsland(options: { reason: string }): unknown
  }
  /** The model's turns for an ask that no single read answers. */
  turnLoop: Pick<ConnectorAskDeps, 'turn' | 'runTurnLoop'>
  /** The user's own command-line tools, through which services without a connection can be read. */
  commandLine: Pick<LookDeps, 'toolchain' | 'commandPolicy'>
  /** The names of the projects that the user works on now. */
  openProjects(): Promise<readonly string[]>
  folders: FolderReader
  local?: LocalSources
  /** The catalog entries of the local sources. */
  localEntries?: readonly ConnectorCatalogEntry[]
  /** Answers asks from the local sources without a model; undefined for any other ask. */
  answerLocally?: (
    ...ask: [...Parameters<RunConnectorAsk>, isTurnedOff: boolean]
  ) => Promise<ConnectorAskResult | undefined>
}

/** The services that the user connects: signing in to them, reading from them, and changing them after a yes. */
export function installConnectors(deps: ConnectorsDeps) {
  const { platform, lifecycle, config, storage, account, mailbox, surfaces, releaseLocked } = deps
  const { messages, network, os, secrets } = platform
  const { local, localEntries = [], turnLoop } = deps
  const vendors = VENDORS
  const values = storage.openStore(lifecycle.keep('connectors'))
  const { sessions } = account.auth
  // The owner is a function, so the store can ask for the user of the moment instead of keeping
  // the one who was signed in at installation.
  const store = new ConnectorStore({ values, secrets, owner: () => sessions.userId })
  const servers = new ImportedServerStore(perAccount(lifecycle.keepApart('addedServers'), storage.openStore))
  const services = withRegisteredClients(CONNECTOR_CATALOG, config.connectorClients)
  // The added servers are passed as a function too, so a server added later can appear without a
  // new catalog.
  const catalog = createCatalog([...services, ...localEntries], () => servers.entries())
  const safety = new ConnectorSafetyStore({
    storagePath: lifecycle.keep('serviceChanges'),
  })

  /** An added server can name any address, so its requests are kept out of the user's own network. */
  function fetchFor({ id, endpoint }: ConnectorCatalogEntry): typeof fetch {
    // Loopback is allowed only when the entry's own endpoint names a loopback host. A server added
    // with a public host name therefore gets a fetch with allowLoopback false, even if it later
    // points a request at this computer.
    if (catalog.isBuiltIn(id)) return network.fetch
    return guardedFetch(network, { allowLoopback: LOOPBACK_HOSTS.includes(new URL(endpoint).hostname) })
  }

  // The token exchange and the service requests share this one access to the backend.
  const backend = createEdgeAccess(config, account.auth)
  const tokenExchange = jarnEdgeTokenExchange(backend)
  const siteUrl = siteUrlOf(config.supabaseUrl)
  // Several Jarns run side by side where they are tested. With 0 each of their sign-ins takes a free port.
  const signInPort = process.env.JARN_CONNECTOR_SIGN_IN_PORT
  // The port is still text here, so "0" counts as set and becomes the number 0, while an unset or
  // empty variable gives undefined and leaves the choice of port to createLoopbackCallbacks.
  const connections = new Connections({
    store,
    catalog,
    vendors,
    tokenExchange,
    fetchFor,
    track,
    ...(local && { local }),
    signIn: createSignIn({ siteUrl, clientMetadataUrl: `${siteUrl}/oauth-client.json` }),
    // A token can outlive its catalog entry, for example when an added server is gone. Its
    // revocation then goes through the guarded fetch without the loopback exception, because
    // nothing shows any more that the address belongs to a built-in service.
    revokeToken({ service, revocationEndpoint, clientId }, token) {
      const entry = catalog.entry(service)
      return revokeToken(entry ? fetchFor(entry) : guardedFetch(network), revocationEndpoint, token, clientId)
    },
    openCallback: createLoopbackCallbacks({ usualPort: signInPort ? Number(signInPort) : undefined }),
    // The check comes before both ways out, so an address with another scheme reaches neither the
    // sink nor the system. An address that does not parse throws in the URL constructor. The
    // browser stays closed when takeSignInAddress reports that it took the address.
    async openBrowser(address) {
      if (new URL(address).protocol !== 'https:') throw new Error('Jarn only opens secure sign-in pages.')
      if (!(await takeSignInAddress(address, { releaseLocked, os }))) await os.openAddress(address)
    },
    keys: createPastedKeys({ vendors, fetchFor, probe: mcpProbe, problem: keyCheckProblem }),
    openSession: createOpenSession({
      store,
      catalog,
      vendors,
      fetchFor,
      authedFetch,
      ...(local && { local }),
      // The token source gets the same `send` that the session was given, so renewing a token
      // follows the network rules of that connection's service.
      tokenSource: (connection, send) =>
        new ConnectionTokenSource({ connection, store, fetch: send, exchange: tokenExchange }),
      mcpSession: (endpoint, send) => new McpSession(endpoint, send),
    }),
  })
  const gate = new WriteConfirmations({
    mailbox,
    store: safety,
    // Falls back to the bare service id when the catalog has no entry, so that a confirmation
    // always has something to call the service.
    serviceName(service, toolName) {
      const entry = catalog.entry(service)
      return entry ? spokenServiceName(entry, toolName) : service
    },
    // A null card only clears the island and must not bring it up. For a real card the state is
    // set before the island is shown, so that it does not appear without its content. The window
    // is checked last, after showIsland had its chance to create it; the throw tells the gate that
    // nobody can see the question.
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
    directory: new ToolCache(connections, {
      // True for a service whose vendor record brings its own session.
      hasOwnClient: (service) => vendors.get(service)?.session !== undefined,
    }),
    // This is a callback because the tool use needs the finished host, which does not exist while
    // its constructor arguments are evaluated. The gate enters here, so tool calls made through
    // the host can ask for a confirmation.
    toolsOver: (safeHost) =>
      createToolUse({
        source: connections,
        host: safeHost,
        gate,
        ...(local && {
          // Whether contacts are turned off is read at each look-up, so a change of that setting
          // applies to the next message without a restart.
          messageRecipient: (to, signal) =>
            local.messageRecipient(to, { signal, isTurnedOff: connections.isTurnedOff('contacts') }),
        }),
      }),
  })

  const bench: BenchDeps = {
    host: () => host,
    isBuiltIn: catalog.isBuiltIn,
    writesEnabled: (id) => host.writesOn(id),
    ...(local && { messagesRead: () => local.messagesRead() }),
  }
  const parked = new ParkedConnectorAsks()
  const requests = createServiceRequests({ values, backend })
  const latency = new ConnectorLatency()
  const accountId = async () => (await sessions.read())?.user.id

  // The session is read before anything is registered, so that the first page request finds the
  // connections of the right account. A failed read is swallowed, since the channels must be
  // registered even then.
  lifecycle.onStart('connectors', async () => {
    // The connections are those of the account that this read finds.
    await accountId().catch(() => {})
    const looks = registerServiceLooks({
      messages,
      os,
      ...deps.commandLine,
      // Evaluated on demand, so connections made after start-up count as well. One that needs a
      // new sign-in is left out, as if the service were not connected.
      connections: () =>
        host
          .connections()
          .filter(({ needsReauth }) => !needsReauth)
          .map(({ id, service }) => ({ service, canWrite: host.writesOn(id) })),
    })
    registerConnectorIpc({
      messages,
      host,
      catalog,
      gate,
      parked,
      requests,
      ...(local && { local }),
      servers: createAddedServers({ host, catalog, network, store: servers, home: os.homeFolder }),
      views: connectorViews,
      foundViews: foundServerViews,
      openFullDiskAccess: () => toolSucceeds(os, '/usr/bin/open', [FULL_DISK_ACCESS], { timeoutMs: 5000 }),
      // The cheap refusals come first, then the local answer, then the full run. Only null or
      // undefined from answerLocally leads on to runConnectorAsk; any other result, including a
      // failure outcome, is final.
      async runAsk(request, signal) {
        // The time is 0 because no service was asked.
        const leftToPlanner = (detail: string): ConnectorAskResult => {
          return { outcome: 'fallback', reason: 'kept_elsewhere', detail, ms: 0 }
        }
        // The planner has the tools of both.
        if (isKeptElsewhere(request.ask, host)) return leftToPlanner('Another service has them too.')
        if (await hasCloudFolder(request, { os, host, folders: deps.folders }))
          return leftToPlanner('The files are on this computer.')
        const isTurnedOff = host.isTurnedOff(request.service)
        return (
          (await deps.answerLocally?.(request, signal, isTurnedOff)) ??
          runConnectorAsk(
            {
              host,
              latency,
              ...turnLoop,
              park: parked,
              account: accountId,
              look: createLookAnswer(looks),
              openProjects: deps.openProjects,
              ...(local && { missingAccess: local.missingAccess }),
            },
            request,
            signal,
          )
        )
      },
      account: accountId,
      // The window is looked up for each event, not once at start.
      onResume: (event) =>
        emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.connectors, CONNECTORS_IPC.resume, event),
    })
    // Start-up does not wait for this, so a slow backend cannot delay the channels registered
    // above.
    void requests.flush()
  })
  lifecycle.onAccountChange('connectors', () => connections.accountChanged())
  // Runs as the app quits, after which the gate must not be used.
  lifecycle.onCleanUp('will-quit', 'connectors', () => gate.dispose())

  return {
    host,
    warmConnectors: createConnectorWarm({ host: () => host, deferMs: WARM_DEFER_MS }),
    callConnected: createAskCalls(host),
    tools: () => host.tools(),
    hotTools: (said: string, tools: readonly ConnectorTool[], limit: number) =>
      host.hotTools(said, tools, limit),
    // The names are collected once per call. A connection whose service has left the catalog stays
    // in the list with an undefined name.
    async connections() {
      // A look-up of each service would read the servers that the user added again every time.
      const names = new Map(host.catalogEntries().map(({ id, name }) => [id, name]))
      return host.connections().map((connection) => ({
        ...connection,
        name: names.get(connection.service),
        needsSignIn: connection.needsReauth === true,
        canWrite: host.writesOn(connection.id),
      }))
    },
    offeredSources: () => offeredSources(host),
    connectSource: (id: string) => host.connect(id),
    catalogName: (service: string) => host.entry(service)?.name,
    /**
     * Returns the names of the service's tools for changes while the user has not turned changes on, and otherwise undefined.
     * Only the tools of the sources on this computer are known.
     */
    changesOff(service: string): string[] | undefined {
      // Undefined means that there is nothing to say: the service is unknown, can never write, or
      // has a connection with changes on. One such connection is enough. A service without
      // connections passes this check, since `some` is false for an empty list.
      const entry = host.entry(service)
      const connected = host.connections().filter((connection) => connection.service === service)
      if (!entry || entry.noWrites || connected.some(({ id }) => host.writesOn(id))) return undefined
      const tools = LOCAL_SOURCE_TOOLS.get(service) ?? []
      // Only an explicit false counts. Of three tools with the hint true, false and missing, just
      // the second is named. A service that LOCAL_SOURCE_TOOLS lacks gives an empty list, not
      // undefined.
      return tools.filter(({ annotations }) => annotations?.readOnlyHint === false).map(({ name }) => name)
    },
    serviceRead: createServiceRead(host),
    debugReads: {
      list: () => benchConnectorList(bench),
      tools: (service: string) => benchConnectorTools(bench, service),
      read: (request: Partial<BenchReadRequest>) => benchConnectorRead(bench, request),
    },
  }
}
