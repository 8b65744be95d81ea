// What the owner of a live voice line sees of it.

import type { PttPrebufferResult } from '../../shared/microphone/prebuffer/prebuffer.ts'
import type { LiveExchange, OfferReplyNotice } from './parts/asks.ts'
import type { CaptureEnd, LateHead } from './parts/input.ts'
import type { AnswerOptions, NarrateKind, ReadAlongPlan, SpeakOptions } from './parts/output.ts'

export type RealtimeStatus = 'connecting' | 'live' | 'ended' | 'error'

export interface LineTurn {
  role: 'user' | 'assistant'
  text: string
  at: number
}

export interface RealtimeOptions {
  /** The microphone is live only during a hold or a conversation window. Otherwise the line is hands-free. */
  pttMode: boolean
  /** The stored conversation to continue. */
  sessionId?: string | null
  /** False leaves out the opening hello. */
  greet?: boolean
  /** Leaves the microphone of a push-to-talk line closed until the first hold or conversation window. */
  lazyMic?: boolean
}

export interface InterruptOptions {
  /** A reason that contains "stop" or "cancel" also drops the lines that wait to be spoken. */
  reason?: string
  /** Also gives up the user's unanswered turn and closes the conversation window. */
  hard?: boolean
}

export interface RealtimeToolCall {
  name: string
  args: Record<string, unknown>
}

/** Why a connect failed. */
export interface ConnectFailure {
  /** Trying again cannot help. */
  terminal: boolean
  /** The wait that the service asked for, or 0. */
  retryAfterMs: number
}

/** A callback that throws or rejects does not affect the line. */
export interface RealtimeCallbacks {
  onStatus?(status: RealtimeStatus, error?: string, failure?: ConnectFailure): void
  /** The line was refused because another feature holds the voice slot. No status follows. */
  onBlocked?(message: string, info: { reason: string }): void
  /** Called before the status "error". */
  onTransportDropped?(): void
  /** The line that the voice was speaking when the connection dropped. */
  onSpokenLineLost?(line: string): void
  /** When an idle push-to-talk line will end, or null once it is in use again. */
  onLinger?(endsAt: number | null): void
  onConversationWindow?(endsAt: number | null): void

  onLevel?(level: number): void
  onMicIssue?(message: string): void
  onMicDevice?(open: boolean): void
  onCaptureEnd?(end: CaptureEnd): void

  /** Secrets in the text are masked. */
  onTurn?(turn: LineTurn): void
  onUserPartial?(text: string): void
  onAssistantPartial?(text: string): void
  /** The caption of what is being spoken, or "" when the voice stops. */
  onSpokenLine?(line: string): void
  onReadAlong?(plan: ReadAlongPlan | null): void
  onVoiceTalking?(talking: boolean): void

  /** Resolves to a short result for the voice model. */
  onToolCall?(call: RealtimeToolCall): Promise<string>
  /** Resolves to true when the owner took the ask, so that the voice must not answer it. */
  interceptUserAsk?(ask: string): Promise<boolean>
  onOfferReply?(reply: OfferReplyNotice): void
}

export interface RealtimeSession {
  /** The id of the stored conversation, by which a later line continues it. */
  readonly id: string
  readonly pttMode: boolean
  /** Resolves when the line is live, has failed or was stopped. Never rejects. */
  readonly opened: Promise<void>
  readonly closed: boolean
  /** Speech is audible, being generated or queued. */
  readonly speaking: boolean
  readonly capturing: boolean
  readonly taskActive: boolean

  /** Returns whether the line was sent or queued. */
  speak(line: string, options?: SpeakOptions): boolean
  narrate(kind: NarrateKind, text: string): boolean
  deliverAnswer(facts: string, options?: AnswerOptions): boolean
  interrupt(options?: InterruptOptions): void

  askText(text: string): boolean
  answerTurn(text: string): 'asked' | 'heard' | null
  recordExchange(exchange: LiveExchange): boolean
  setTaskActive(active: boolean): void
  /** Forgets the open spoken goal, so that a later "do it" does not restart a stopped task. */
  retireVoiceGoal(): void

  /** Returns whether the text was sent. */
  injectContext(text: string): boolean
  /** Shrinks the picture to fit one message, and resolves to whether it was sent. */
  injectImage(dataUrl: string, caption?: string): Promise<boolean>

  beginPttCapture(
    heldSince?: number,
    prebuffer?: PttPrebufferResult | null,
    lateHead?: LateHead | null,
  ): boolean
  endPttCapture(): void
  cancelPttCapture(reason: string): void
  setPttDrawing(on: boolean): void
  setMuted(muted: boolean): void
  releaseMic(): void

  /** Returns true when a window is open or queued. */
  openConversationWindow(ms?: number): boolean
  closeConversationWindow(reason: string): void

  stop(): void
  /** Resolves when the line has ended, or when a press has kept it. */
  stopWhenQuiet(cause: string): Promise<void>
}
