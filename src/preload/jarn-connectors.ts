/*
 * Gives a page the calls for connecting services, asking them things and handling the writes and
 * asks that wait for the user. A second group controls the connections window and reports its
 * changes. Both groups use the `connectors` domain, with channel names from two shared tables.
 * Nothing is stored here: results come from `invokeOp`, and later events reach the callbacks given
 * to the `on` members.
 */
import type { ConnectorAskRequest, ConnectorResumeEvent } from '../shared/connectors/asks.ts'
import type { LocalAccessSource } from '../shared/connectors/local-access.ts'
import type { AddServerRequest, ServiceRequest } from '../shared/connectors/requests.ts'
import type { WriteFieldEdit } from '../shared/connectors/writes.ts'
import { CONNECTIONS_WINDOW_IPC, type ConnectionsRequest } from '../shared/ipc/connections-window.ts'
import { CONNECTORS_IPC, type ConnectorListOptions } from '../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** The services that the user connects, and the window in which they do. */
export function createJarnConnectors({ invokeOp, onDomainEvent }: IpcClient) {
  const { connectors } = IPC_DOMAIN
  return {
    // The default lets `list()` be called with no argument, which destructuring `undefined` would
    // not allow.
    list({ includeSoon, routing }: ConnectorListOptions = {}) {
      // With neither option set, the channel is invoked without an options argument, so `list({
      // includeSoon: false })` sends the same as `list()`.
      if (!includeSoon && !routing) return invokeOp(connectors, CONNECTORS_IPC.list)
      // Spreading `false` or `undefined` adds no key, so an option that is off is left out.
      // `list({ includeSoon: true })` sends an object with that one key and no `routing`.
      return invokeOp(connectors, CONNECTORS_IPC.list, {
        ...(includeSoon && { includeSoon }),
        ...(routing && { routing }),
      })
    },
    connect: (service: string) => invokeOp(connectors, CONNECTORS_IPC.connect, service),
    // Sends one object, where `connect` sends a bare string. The secret is passed straight on and
    // not kept here.
    connectWithKey: (service: string, secret: string) =>
      invokeOp(connectors, CONNECTORS_IPC.connectWithKey, { service, secret }),
    cancelConnect: (service: string) => invokeOp(connectors, CONNECTORS_IPC.cancelConnect, service),
    // Takes the id of a connection, not the name of a service as `connect` and `cancelConnect` do.
    // Both are strings, so the compiler won't notice a mix-up.
    disconnect: (connectionId: string) => invokeOp(connectors, CONNECTORS_IPC.disconnect, connectionId),
    setWrites: (connectionId: string, enabled: boolean) =>
      invokeOp(connectors, CONNECTORS_IPC.setWrites, connectionId, enabled),
    approveTools: (toolNames: string[]) => invokeOp(connectors, CONNECTORS_IPC.approveTools, toolNames),
    found: () => invokeOp(connectors, CONNECTORS_IPC.found),
    connectFound: (key: string) => invokeOp(connectors, CONNECTORS_IPC.connectFound, key),
    addServer: (request: AddServerRequest) => invokeOp(connectors, CONNECTORS_IPC.addServer, request),
    removeServer: (service: string) => invokeOp(connectors, CONNECTORS_IPC.removeServer, service),
    // Sends an object, while `setWrites` sends two separate arguments. Each shape has to agree
    // with its own handler.
    setReadChoice: (service: string, enabled: boolean) =>
      invokeOp(connectors, CONNECTORS_IPC.setReadChoice, { service, enabled }),
    openFullDiskAccess: () => invokeOp(connectors, CONNECTORS_IPC.openFullDiskAccess),
    ask: (request: ConnectorAskRequest) => invokeOp(connectors, CONNECTORS_IPC.ask, request),
    cancelAsk: (id: string) => invokeOp(connectors, CONNECTORS_IPC.cancelAsk, id),
    // The edits go as one array for one card, so several fields can change in a single call.
    editWrite: (cardId: string, edits: WriteFieldEdit[]) =>
      invokeOp(connectors, CONNECTORS_IPC.editWrite, cardId, edits),
    dropParked: (parkId: string, reason: string) =>
      invokeOp(connectors, CONNECTORS_IPC.dropParked, parkId, reason),
    allowHold: (parkId: string) => invokeOp(connectors, CONNECTORS_IPC.allowHold, parkId),
    request: (input: ServiceRequest) => invokeOp(connectors, CONNECTORS_IPC.request, input),
    onResume: (callback: (event: ConnectorResumeEvent) => void) =>
      onDomainEvent(connectors, CONNECTORS_IPC.resume, callback),
    onAccessGranted: (callback: (event: { source: LocalAccessSource }) => void) =>
      onDomainEvent(connectors, CONNECTORS_IPC.accessGranted, callback),

    openWindow: (request?: ConnectionsRequest) => invokeOp(connectors, CONNECTIONS_WINDOW_IPC.open, request),
    closeWindow: () => invokeOp(connectors, CONNECTIONS_WINDOW_IPC.close),
    focusWindow: () => invokeOp(connectors, CONNECTIONS_WINDOW_IPC.focus),
    takePending: () => invokeOp(connectors, CONNECTIONS_WINDOW_IPC.takePending),
    onWindowVisible: (callback: (visible: boolean) => void) =>
      onDomainEvent(connectors, CONNECTIONS_WINDOW_IPC.visible, callback),
    // The callback is typed without arguments, so it learns that the window was requested but not
    // what for.
    onWindowRequested: (callback: () => void) =>
      onDomainEvent(connectors, CONNECTIONS_WINDOW_IPC.requested, callback),
    onWindowClosing: (callback: () => void) =>
      onDomainEvent(connectors, CONNECTIONS_WINDOW_IPC.closing, callback),
  }
}
