/*
 * Registers the handlers through which pages list, connect, change and ask services. Each op names
 * the pages that may call it, and most check their arguments with a schema before the handler
 * runs. Work that can fail goes through `outcome`, which turns an error into a sentence without
 * the secret. Connecting, adding a server and allowing a hold all end by resuming the ask that
 * waited for that service, while a new ask or a disconnect drops it. The waiting ask in `parked`
 * and the `addingServer` flag are the state that the handlers share.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { ConnectorResumeEvent } from '../../../shared/connectors/asks.ts'
import { CONNECTOR_GROUPS } from '../../../shared/connectors/groups.ts'
import type { AddServerResult } from '../../../shared/connectors/requests.ts'
import { CONNECTORS_IPC, type ConnectorOutcome } from '../../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { asObject } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { type PageName, TASK_PAGES } from '../../ipc/own-pages.ts'
import type { ParkedConnectorAsks } from '../asks/parked-asks.ts'
import { resumeAfterConnect } from '../asks/resume-after-connect.ts'
import type { createServiceRequests } from '../asks/service-requests.ts'
import type { AddedServers } from '../contract/added-servers.ts'
import type { Catalog } from '../contract/catalog.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { ConnectorViews, FoundServerViews } from '../contract/connector-views.ts'
import type { LocalSources } from '../contract/local-sources.ts'
import { errorReason } from '../keys/error-reason.ts'
import type { WriteConfirmations } from '../writes/write-confirmations.ts'
import { readAskRequest } from './ask-request.ts'
import { connectorErrorText } from './error-text.ts'
import { liftHold, turnOnChanges } from './holds.ts'
import { listServices } from './list-services.ts'
import { createRunningAsks, type RunConnectorAsk } from './running-asks.ts'

export interface ConnectorIpcDeps {
  messages: MessageEndpoint
  host: ConnectorHost
  catalog: Catalog
  gate: Pick<WriteConfirmations, 'edit'>
  parked: ParkedConnectorAsks
  requests: ReturnType<typeof createServiceRequests>
  servers: AddedServers
  local?: LocalSources
  views: ConnectorViews
  foundViews: FoundServerViews
  /** Without it every ask is run another way. */
  runAsk?: RunConnectorAsk
  openFullDiskAccess(): Promise<boolean>
  /** The id of the Jarn account that is signed in. */
  account(): Promise<string | undefined>
  /** Tells the character page. */
  onResume(event: ConnectorResumeEvent): void
}

/** The pages that show the services. */
const SERVICE_PAGES: readonly PageName[] = [...TASK_PAGES, 'connections']
const text = z.string()
const MAX_URL = 2048
const MAX_SECRET = 4096
const MAX_NAME = 200
const MAX_PRESET = 40
/**
 * A value that is too long or no text becomes undefined instead of failing the whole request. A
 * bad name is thus ignored, and a bad address ends as a missing one.
 */
const within = (max: number) => z.string().max(max).optional().catch(undefined)
const addServerRequest = z.object({
  url: within(MAX_URL),
  name: within(MAX_NAME),
  clientId: within(MAX_NAME),
  secret: within(MAX_SECRET),
  preset: within(MAX_PRESET),
})

/**
 * An unknown `group` is dropped, but an unknown `source` makes the request invalid.
 */
const serviceRequest = z.object({
  name: text,
  note: text.optional(),
  group: z.enum(CONNECTOR_GROUPS).optional().catch(undefined),
  service: text.optional(),
  source: z.enum(['soon', 'input']),
})

const refused = (error: string) => ({ ok: false as const, error })

/** Turns a failure into the sentence that the page shows. `secret` never appears in it. */
async function outcome(work: () => unknown, secret?: string): Promise<ConnectorOutcome> {
  // `work` may be synchronous or return a promise. Calling it inside the `try` and awaiting it
  // catches both a throw and a rejection.
  try {
    await work()
    return { ok: true }
  } catch (error) {
    return refused(connectorErrorText(error, secret))
  }
}

/** The ops with which pages connect services, steer them and ask them. */
export function registerConnectorIpc(deps: ConnectorIpcDeps): void {
  const { host, gate, parked, requests, servers, local, account, onResume, runAsk } = deps
  const ipc = createDomainIpcShim(deps.messages, IPC_DOMAIN.connectors)
  const forServices = { callers: SERVICE_PAGES }
  const forIsland = { callers: ['island'] satisfies PageName[] }
  // Shared by `connectFound` and `addServer`, so the two can't overlap either.
  let addingServer = false

  /** Lets the ask go on that waited for the service. */
  async function resumeParked(service: string): Promise<void> {
    // Gives no event when there is nothing to tell the character page.
    const event = await resumeAfterConnect(parked, service, { host, account })
    if (!event) return
    // The callers don't await this function, so an error from `onResume` is logged here. The
    // service stays connected all the same.
    try {
      onResume(event)
    } catch (error) {
      console.warn(`[jarn-connectors] resume could not reach the character window: ${errorReason(error)}`)
    }
  }
  async function connect(service: string, secret?: string): Promise<ConnectorOutcome> {
    // The secret goes two ways: to the host, if there is one, and to `outcome`, which removes it
    // from any error text.
    const connected = await outcome(
      () => host.connect(service, { opensSettings: true, ...(secret !== undefined && { secret }) }),
      secret,
    )
    // Not awaited, so that the page hears of the connection at once and not only when the ask goes
    // on.
    if (connected.ok) void resumeParked(service)
    return connected
  }

  ipc.handle(CONNECTORS_IPC.list, forServices, (_event, options) => {
    // Only a real `true` switches an option on. Missing or odd options, such as the text "true",
    // count as false.
    const { includeSoon, routing } = asObject(options) ?? {}
    return listServices(deps, { includeSoon: includeSoon === true, routing: routing === true })
  })
  ipc.handle(CONNECTORS_IPC.connect, { ...forServices, args: [text] }, (_event, service) => connect(service))
  ipc.handle(
    CONNECTORS_IPC.connectWithKey,
    { ...forServices, args: [z.object({ service: text, secret: text })] },
    (_event, { service, secret }) => connect(service, secret),
  )
  ipc.handle(CONNECTORS_IPC.cancelConnect, { ...forServices, args: [text] }, (_event, service) =>
    host.cancelConnect(service),
  )
  ipc.handle(CONNECTORS_IPC.disconnect, { ...forServices, args: [text] }, (_event, id) => {
    // Looked up while the host still lists the connection, because the id alone doesn't tell which
    // service's ask to drop.
    const service = host.connections().find((connection) => connection.id === id)?.service
    if (service) parked.dropService(service, 'disconnected')
    return outcome(() => host.disconnect(id))
  })
  ipc.handle(CONNECTORS_IPC.setWrites, { ...forServices, args: [text, z.boolean()] }, (_event, id, enabled) =>
    outcome(async () => {
      const connection = host.connections().find((each) => each.id === id)
      // Turning changes on may need a new sign-in, and a failed one turns them off again. Turning
      // them off needs neither, so it goes straight to the host.
      if (enabled && connection) await turnOnChanges(host, connection)
      else host.setWritesEnabled(id, enabled)
    }),
  )
  ipc.handle(CONNECTORS_IPC.approveTools, { ...forServices, args: [z.array(text)] }, (_event, names) =>
    outcome(async () => {
      // The host returns how many tools it approved, and zero has to reach the page as a failure.
      if ((await host.approveTools(names)) === 0) throw new Error('That tool has not changed.')
    }),
  )

  async function addOnce(add: () => Promise<AddServerResult>, secret?: string): Promise<AddServerResult> {
    // A second server is refused, not queued.
    if (addingServer) return refused('Still adding the last server.')
    // Set before the first `await`, so that no other request can get past the check in between.
    addingServer = true
    try {
      const added = await add()
      if (added.ok) void resumeParked(added.service)
      // Replaces just the error text. Other facts of the failure, such as the `field` that was
      // wrong, reach the page unchanged.
      return added.ok ? added : { ...added, error: connectorErrorText(added.error, secret) }
    } catch (error) {
      return refused(connectorErrorText(error, secret))
    } finally {
      // Runs after a failure too; otherwise one failed server would block all later ones until a
      // restart.
      addingServer = false
    }
  }
  ipc.handle(CONNECTORS_IPC.found, forServices, async () =>
    deps.foundViews(await servers.found(), host.catalogEntries(), host.connections()),
  )
  ipc.handle(CONNECTORS_IPC.connectFound, { ...forServices, args: [text] }, (_event, key) =>
    addOnce(() => servers.connectFound(key)),
  )
  ipc.handle(CONNECTORS_IPC.addServer, forServices, async (_event, given) => {
    // A request that is no object gives no data and so no address, which ends in the same sentence
    // as an empty one.
    const { url, ...optional } = addServerRequest.safeParse(given).data ?? {}
    if (!url) return refused('Type the server address.')
    // The secret is passed on once more so that `addOnce` can remove it from an error.
    return addOnce(() => servers.add({ url, ...presentFields(optional) }), optional.secret)
  })
  ipc.handle(CONNECTORS_IPC.removeServer, { ...forServices, args: [text] }, (_event, service) =>
    outcome(async () => {
      if (!(await servers.remove(service))) throw new Error('That is not a server you added.')
    }),
  )

  ipc.handle(
    CONNECTORS_IPC.setReadChoice,
    { ...forServices, args: [z.object({ service: text, enabled: z.boolean() })] },
    (_event, { service, enabled }) =>
      outcome(async () => {
        // Messages is the one source with such a choice, and it needs the local sources, which
        // `deps` may lack.
        if (service !== 'messages' || !local) throw new Error('Messages is not available on this computer.')
        await local.setMessagesRead(enabled)
      }),
  )
  ipc.handle(CONNECTORS_IPC.openFullDiskAccess, forServices, () =>
    outcome(async () => {
      if (!(await deps.openFullDiskAccess())) throw new Error('Jarn could not open System Settings.')
    }),
  )
  ipc.handle(CONNECTORS_IPC.request, { ...forServices, args: [serviceRequest] }, (_event, input) =>
    requests.request(input),
  )

  // Created once for all asks, because it has to know the running ones to replace or cancel them
  // by id.
  const asks = runAsk && createRunningAsks(runAsk)
  ipc.handle(CONNECTORS_IPC.ask, { callers: ['character'] }, (_event, given) => {
    const fallback = { outcome: 'fallback', ms: 0 } as const
    const request = readAskRequest(given)
    // Both checks come before `dropAll`, so an ask that can't run leaves the waiting one in place.
    if (!request) return { ...fallback, reason: 'invalid', detail: 'Malformed ask.' }
    if (!asks) return { ...fallback, reason: 'error', detail: 'No worker edge.' }
    parked.dropAll('new_ask')
    return asks.run(request)
  })
  ipc.handle(
    CONNECTORS_IPC.cancelAsk,
    { callers: ['character'], args: [text] },
    (_event, id) => asks?.cancel(id) ?? false,
  )

  // Takes no schema for its arguments, so `cardId` may be anything and is made a text here.
  ipc.handle(CONNECTORS_IPC.editWrite, forIsland, (_event, cardId, edits) =>
    // The gate checks each edit itself, because it says what is wrong with one.
    gate.edit(String(cardId), edits),
  )
  ipc.handle(
    CONNECTORS_IPC.dropParked,
    { callers: TASK_PAGES, args: [text, text] },
    (_event, parkId, reason) => parked.drop(parkId, reason),
  )
  ipc.handle(CONNECTORS_IPC.allowHold, { callers: TASK_PAGES, args: [text] }, async (_event, parkId) => {
    const ask = parked.current()
    // The page may still show an ask that has since been dropped or replaced. Comparing the ids
    // keeps its click from allowing another one.
    if (ask?.id !== parkId) return refused('That request already closed. Ask me again.')
    const lifted = await outcome(() => liftHold(host, parked, ask))
    // Only after the hold is lifted, since the ask would otherwise meet the same hold again. After
    // a failure it stays parked, and the user can try once more.
    if (lifted.ok) void resumeParked(ask.service)
    return lifted
  })
}
