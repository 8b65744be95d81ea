import type { ReadCallRule } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorResultCard } from '../../../shared/connectors/result-card.ts'
import type { StandingGrant } from '../../../shared/loop/standing-grant.ts'
import type { JsonObject } from '../../../shared/util/json.ts'

/** One tool of one connection. */
export interface ConnectorTool {
  /** The name that the model sees: the service's id, an underscore and the tool's own name. */
  name: string
  service: string
  connectionId: string
  /** The server's own name of it. */
  mcpName: string
  description: string
  inputSchema: JsonObject
  write: boolean
  readCall?: ReadCallRule
  readOnlyHint?: boolean
  destructiveHint?: boolean
  /** The hash of the current description, which the store records when the user accepts it. */
  descriptionHash: string
  /** Whether the description differs from the accepted one. Such a tool is held back from the model. */
  descriptionChanged: boolean
}

export interface ToolFilter {
  services?: readonly string[]
  /** Lists the tools again, also those in the cache. */
  refresh?: boolean
}

/** How the listing of a connection's tools went. */
export interface DiscoveryStatus {
  connectionId: string
  service: string
  state: 'listing' | 'ok' | 'truncated' | 'slow' | 'error'
  tools: number
  ms?: number
  /** With "error": the error's class, code and status, without its message. */
  reason?: string
}

export interface CallContext {
  /** The user waits for the call, so a sign-in page may open for it. */
  userWaits?: boolean
  /** The task has read what others may have written. */
  untrustedContextSeen?: boolean
  /** The user's own words name such a change, so its card needs no warning of what was read. */
  isAskedFor?: boolean
  standingGrants?: readonly StandingGrant[]
  /** Called with the arguments that were sent, when they aren't those of the call, as after a change on the card. */
  onSent?(args: JsonObject): void
  signal?: AbortSignal
}

export interface ConnectorCallResult {
  /** For the model, fenced as untrusted data. */
  text: string
  /** The service reported an error, or the write was not sent. */
  isError: boolean
  tool: ConnectorTool
  /** The whole text of a read that had to be cut, without the fence. */
  body?: string
  card?: ConnectorResultCard
  /** What was sent, when it isn't what the call says, as after a change on the card. */
  sentArgs?: JsonObject
  /** `text` without the note about that change. */
  serviceText?: string
}
