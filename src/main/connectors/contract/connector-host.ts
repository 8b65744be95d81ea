import type { ToolDefinition } from '../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { TaskTools, TaskToolsOptions } from './task-tools.ts'
import type { CallContext, ConnectorCallResult, ConnectorTool, DiscoveryStatus, ToolFilter } from './tool.ts'

export interface ConnectOptions {
  /** Default true, unless changes are on for the service. */
  readOnly?: boolean
  /** The pasted key. */
  secret?: string
  scopes?: string[]
  /** For the user's own press: an access that they have refused opens its page of System Settings. */
  opensSettings?: boolean
}

/** Why the model may not see a tool. */
type HoldReason = 'description_changed' | 'writes_off'
export type Exposure = 'exposed' | HoldReason

export interface HeldTool {
  connectionId: string
  service: string
  name: string
  reason: HoldReason
}

/**
 * The user's connected services. Everything outside this folder goes through it, so a model sees only the tools
 * that the user lets it see, and no write is sent without a yes.
 */
export interface ConnectorHost {
  /** The user's connections, and the local sources that are always on. */
  connections(): ConnectorConnection[]
  catalogEntries(): readonly ConnectorCatalogEntry[]
  entry(service: string): ConnectorCatalogEntry | undefined

  /** Signs in to a service, stores a pasted key or turns on a local source. Rejects with a sentence for the user. */
  connect(service: string, options?: ConnectOptions): Promise<ConnectorConnection>
  /** Ends a sign-in that waits for the browser. Returns whether there was one. */
  cancelConnect(service: string): boolean
  disconnect(connectionId: string): Promise<void>
  /** Whether the user has disconnected this source of the computer, so that only the user connects it again. */
  isTurnedOff(service: string): boolean

  /** The tools that the model may see and call. */
  tools(filter?: ToolFilter): Promise<ConnectorTool[]>
  allTools(filter?: ToolFilter): Promise<ConnectorTool[]>
  heldTools(filter?: Pick<ToolFilter, 'services'>): Promise<HeldTool[]>
  /** One read of all tools: those that are held, and how many are not, by connection. */
  toolStates(): Promise<{ held: HeldTool[]; exposedCounts: Map<string, number> }>
  discoveryStatus(connectionId: string): DiscoveryStatus | undefined
  /** Definitions for the model, in the order of the tools. */
  toolDefinitions(tools: readonly ConnectorTool[]): ToolDefinition[]
  /** The names of the tools that matter for the goal, the most relevant first. */
  hotTools(goal: string, tools: readonly ConnectorTool[], limit?: number): string[]
  forTask(options?: TaskToolsOptions): TaskTools
  /** A write that was not approved resolves with `isError`. */
  call(name: string, args?: JsonObject, context?: CallContext): Promise<ConnectorCallResult>

  exposure(tool: ConnectorTool): Exposure
  /** Accepts the new descriptions of a connection's tools. Returns how many there were. */
  approveChangedTools(connectionId: string): Promise<number>
  /** Accepts the new descriptions of these tools. Returns how many there were. */
  approveTools(names: readonly string[]): Promise<number>
  writesOn(connectionId: string): boolean
  /** `reconnect` says that the user has to sign in again before Jarn can change anything. */
  setWritesEnabled(connectionId: string, enabled: boolean): { reconnect: boolean }
  /** Whether the services whose sign-in goes through the backend can be connected now. */
  edgeExchangeReady(): Promise<boolean>
}
