import type { WriteDecision } from '../../../shared/connectors/writes.ts'
import type { StandingGrant } from '../../../shared/loop/standing-grant.ts'
import type { JsonObject } from '../../../shared/util/json.ts'

export interface ConnectorWriteRequest {
  connectionId: string
  service: string
  /** As the model sees it. */
  toolName: string
  /** The server's own name of the tool, which may still tell its words apart. */
  mcpName?: string
  args: JsonObject
  summary: string
  /** The title of the item that is changed, where it is known. */
  item?: string
  /** The task read outside content before this write. */
  untrustedContextSeen: boolean
  /** Who the write acts as. */
  account?: string
  standingGrants?: readonly StandingGrant[]
  /** Closes the card when the ask is stopped. */
  signal?: AbortSignal
}

/** Decides whether a write is sent. It asks the user, unless a standing approval covers the write. */
export interface WriteGate {
  /** Never rejects. Send exactly the returned arguments, and only when `approved`. */
  confirmWriteArgs(
    request: ConnectorWriteRequest,
  ): Promise<{ approved: boolean; args: JsonObject; decision: WriteDecision }>
}
