// What the rest of a line may ask of its asks (`asks/`): what happens to the user's turns and the model's tool calls.

import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { OfferReply, PendingExplanationOffer } from '../../offers/pending-offer.ts'

export interface LiveExchange {
  user: string
  jarn: string
  route: string
}

export interface OfferReplyNotice {
  kind: OfferReply['kind']
  offerKind: string
}

export interface ToolResult {
  /** The text that the voice model receives. */
  output: string
  /** The voice model is asked to reply to it. */
  reply: boolean
}

/** Objects of the page that outlive a line. */
export interface AsksServices {
  offers: PendingExplanationOffer
  recent: RecentConversation
  /** Returns true, and tells the user, when the text holds a key. */
  refuseSecret(text: string): boolean
  /** A task's question or confirm card waits for the user's answer. */
  questionOpen(): boolean
  /** The words answer, steer or start a background task. */
  concernsTasks(text: string): boolean
}

export interface LineAsks {
  readonly taskActive: boolean
  /** Cleared when a task starts from a turn, so that one turn starts one task. */
  userSpokeSinceLastTask: boolean

  askText(text: string): boolean
  answerTurn(text: string): 'asked' | 'heard' | null
  recordExchange(exchange: LiveExchange): boolean
  setTaskActive(active: boolean): void

  /** Runs a function call of the voice model, made in its response to user turn `turnSeq`. */
  runToolCall(name: string, args: Record<string, unknown>, turnSeq: number): Promise<ToolResult>
  /** Starts a task for an override. When it does not start, a later reply may override again. */
  startOverrideTask(ask: string): void

  dispose(): void
}
