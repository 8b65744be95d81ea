import type { LocalAnswerParts } from './local-answer.ts'
import type { ConnectorResultCard, ResultItem } from './result-card.ts'

export type ConnectorVerb = 'read' | 'write'

/** An ask that goes to one connected service while the user waits. */
export interface ConnectorAskRequest {
  id: string
  ask: string
  service: string
  verb: ConnectorVerb
}

/** Why an ask waits: for a sign-in, or for the user to lift a hold on the service's tools. */
export type ParkReason = 'not_connected' | 'signed_out' | HoldKind
export type HoldKind = 'changed_tools' | 'writes_off'

/** An ask that goes on when the service is connected or the hold is lifted. */
export interface ParkedAskNotice {
  id: string
  service: string
  name: string
  expiresAt: number
  hold?: { kind: HoldKind; count?: number }
}

/** Sent after a sign-in for which an ask was waiting. */
export type ConnectorResumeEvent = { id: string; service: string; name: string } & (
  | { ok: true; ask: string; verb: ConnectorVerb }
  /** `line` tells the user why the ask does not go on. */
  | { ok: false; line: string }
)

/** Ends the answers that have a walk: through several items, or to the only one. */
export const CONNECTOR_WALK_OFFER = 'Want me to take you through them?'
export const OPEN_ONE_OFFER = 'Want me to open it?'

/** The items that the user may be taken through. */
export interface ConnectorWalk {
  service: string
  items: ResultItem[]
  more?: number
  listUrl?: string
}

/** Where an answer comes from. */
export interface ConnectorAnswerSource {
  service: string
  icon: string
  tools: { tool: string; kind: ConnectorVerb; ok: boolean; ms: number }[]
  links: { title: string; url: string }[]
}

export type ConnectorAskResult =
  | {
      outcome: 'answered'
      text: string
      /** The model called a tool that changes something. */
      writeProposed: boolean
      toolCalls: number
      costUsd: number
      ms: number
      parked?: ParkedAskNotice
      card?: ConnectorResultCard
      walk?: ConnectorWalk
      source?: ConnectorAnswerSource
      /** From a source on this computer. */
      local?: LocalAnswerParts
    }
  /** The ask has to be run another way. */
  | { outcome: 'fallback'; reason: string; detail: string; ms: number }
