import type { ConnectorAskRequest, ConnectorAskResult, ConnectorResumeEvent } from '../connectors/asks.ts'
import type { LocalAccessResult, LocalAccessSource } from '../connectors/local-access.ts'
import type {
  AddServerRequest,
  AddServerResult,
  ServiceRequest,
  ServiceRequestResult,
} from '../connectors/requests.ts'
import type { ConnectorView, FoundServerView } from '../connectors/views.ts'
import type { WriteFieldEdit } from '../connectors/writes.ts'
import type { ConnectorWriteCard } from '../island/records.ts'

export const CONNECTORS_IPC = {
  list: 'jarn:connectors:list',
  connect: 'jarn:connectors:connect',
  connectWithKey: 'jarn:connectors:connect-with-key',
  cancelConnect: 'jarn:connectors:cancelConnect',
  disconnect: 'jarn:connectors:disconnect',
  setWrites: 'jarn:connectors:setWritesEnabled',
  approveTools: 'jarn:connectors:approveTools',
  found: 'jarn:connectors:found',
  connectFound: 'jarn:connectors:connectFound',
  addServer: 'jarn:connectors:addServer',
  removeServer: 'jarn:connectors:removeServer',
  setReadChoice: 'jarn:connectors:setReadChoice',
  openFullDiskAccess: 'jarn:connectors:openFullDiskAccess',
  ask: 'jarn:connectors:ask',
  cancelAsk: 'jarn:connectors:cancelAsk',
  editWrite: 'jarn:connectors:editWrite',
  dropParked: 'jarn:connectors:dropParked',
  allowHold: 'jarn:connectors:allowHold',
  request: 'jarn:connectors:request',
  resume: 'jarn:connectors:resume',
  allowAccess: 'jarn:connectors:localAccess:allow',
  accessGranted: 'jarn:connectors:localAccess:granted',
} as const

/** `error` is a sentence for the user. */
export type ConnectorOutcome = { ok: true } | { ok: false; error: string }

export interface ConnectorListOptions {
  /** Adds the services that cannot be connected yet. */
  includeSoon?: boolean
  /** Answers fast, without the number of tools. */
  routing?: boolean
}

declare module './ipc.ts' {
  interface ConnectorsOps {
    [CONNECTORS_IPC.list]: (options?: ConnectorListOptions) => ConnectorView[]
    [CONNECTORS_IPC.connect]: (service: string) => ConnectorOutcome
    [CONNECTORS_IPC.connectWithKey]: (request: { service: string; secret: string }) => ConnectorOutcome
    /** Ends a sign-in that waits for the browser. Returns whether there was one. */
    [CONNECTORS_IPC.cancelConnect]: (service: string) => boolean
    [CONNECTORS_IPC.disconnect]: (connectionId: string) => ConnectorOutcome
    [CONNECTORS_IPC.setWrites]: (connectionId: string, enabled: boolean) => ConnectorOutcome
    /** Accepts the new descriptions of these tools. */
    [CONNECTORS_IPC.approveTools]: (toolNames: string[]) => ConnectorOutcome
    [CONNECTORS_IPC.found]: () => FoundServerView[]
    [CONNECTORS_IPC.connectFound]: (key: string) => AddServerResult
    [CONNECTORS_IPC.addServer]: (request: AddServerRequest) => AddServerResult
    [CONNECTORS_IPC.removeServer]: (service: string) => ConnectorOutcome
    [CONNECTORS_IPC.setReadChoice]: (request: { service: string; enabled: boolean }) => ConnectorOutcome
    [CONNECTORS_IPC.openFullDiskAccess]: () => ConnectorOutcome
    [CONNECTORS_IPC.ask]: (request: ConnectorAskRequest) => ConnectorAskResult
    [CONNECTORS_IPC.cancelAsk]: (id: string) => boolean
    /** Returns the card that now waits for the user. */
    [CONNECTORS_IPC.editWrite]: (
      cardId: string,
      edits: WriteFieldEdit[],
    ) => { ok: true; card: ConnectorWriteCard } | { ok: false; error: string }
    [CONNECTORS_IPC.dropParked]: (parkId: string, reason: string) => boolean
    /** Lifts the hold for which an ask waits. */
    [CONNECTORS_IPC.allowHold]: (parkId: string) => ConnectorOutcome
    [CONNECTORS_IPC.request]: (request: ServiceRequest) => ServiceRequestResult
    /** Gets the access for which an ask waits. */
    [CONNECTORS_IPC.allowAccess]: (source: string) => LocalAccessResult
  }
  interface ConnectorsEvents {
    [CONNECTORS_IPC.resume]: (event: ConnectorResumeEvent) => void
    /** The ask that waits for this access can go on. */
    [CONNECTORS_IPC.accessGranted]: (event: { source: LocalAccessSource }) => void
  }
}
