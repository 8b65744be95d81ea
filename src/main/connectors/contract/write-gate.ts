import type { WriteDecision } from '../../../shared/connectors/writes.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { ServiceWrite } from '../../safety/gate/services/standing-approval.ts'

export interface ConnectorWriteRequest extends ServiceWrite {
  connectionId: string
  summary: string
  /** The title of the item that is changed, where it is known. */
  item?: string
  /** Who the write acts as. */
  account?: string
  isAskedFor?: boolean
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
