import type { ConnectorVerb } from '../../../shared/connectors/asks.ts'
import type { PagingStats } from '../paging/page-all.ts'
import type { CallErrorClass } from './call-error.ts'
import type { WriteIntent } from './intent/write-intent.ts'
import type { ReadbackState } from './readback/readback-state.ts'

/** One call, or one that was refused. It holds hashes in place of ids and places. */
export interface ConnectorReceipt {
  tool: string
  service: string
  kind: ConnectorVerb
  ok: boolean
  ms: number
  error?: CallErrorClass
  /** The write may have landed although no reply came. */
  uncertain?: true
  blocked?: 'retry_without_lookup' | 'already_landed'
  /** What a later read showed of a write without a clear result. */
  lookup?: 'found' | 'absent'
  resource?: string
  workspace?: string
  digest?: string
  readback?: 'pending' | ReadbackState
}

export interface LedgerWrite {
  tool: string
  service: string
  intent: WriteIntent
  /** What the model wanted to write, when the user changed it on the card. */
  asked?: WriteIntent
  /** "no": a later read showed that it did not. */
  landed: 'yes' | 'unknown' | 'no'
  /** It had no clear result, and a later read found it. */
  recovered?: true
  /** That read found it by its name, not by an id. */
  foundByName?: true
  /** An earlier one like it did not land. */
  retry: boolean
  readback: 'pending' | ReadbackState
  receipt: ConnectorReceipt
  /** The ids that reads of the service had shown before the write. */
  before: ReadonlySet<string>
}

export type LedgerOutcome =
  | 'needs_reconnect'
  | 'answered_partial'
  | 'failed'
  | 'no_calls'
  | 'uncertain'
  | 'read_back'
  | 'verified'
  | 'answered'

export interface ConnectorLedgerReport {
  route: string
  flags: { connectorRoute: string; verify: 'on' | 'off' }
  services: string[]
  tools: number
  hot: string[]
  signedOut: string[]
  /** "service:reason" */
  incomplete?: string[]
  receipts: ConnectorReceipt[]
  outcome: LedgerOutcome
  nudged: boolean
  /** The ask names a connected service. */
  connectorShaped?: true
  turns?: { ms: number; failed: boolean }[]
  paging?: PagingStats[]
}
