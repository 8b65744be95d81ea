// What the rest of a line may ask of its output (`output/`): everything that the voice says.

import type { GreetingCadence } from '../output/greeting-cadence.ts'
import type { VoiceOutputPreparation } from '../output/preparation.ts'

export type NarrateKind = 'greeting' | 'plan' | 'opener' | 'finding'

export interface SpeakOptions {
  readInFull?: boolean
  loopLine?: boolean
  loopAck?: boolean
  conversational?: boolean
  ask?: string
  /** The line is news, such as a timer's end. It is said even after the user has closed the conversation. */
  notice?: boolean
}

export interface AnswerOptions {
  ask?: string
}

export interface ReadAlongPlan {
  startedAt: number
  chars: number
  ending: boolean
}

export type OverrideKind = 'denial' | 'read-aloud' | 'stall' | 'transcript' | 'show-me' | 'do-insist'

/** The assistant item that an interrupt cut, and how much of it had been played. */
interface CutItem {
  itemId: string
  playedMs: number
}

/** Objects of the page that outlive a line. */
export interface OutputServices {
  greetingCadence: Pick<GreetingCadence, 'eligible' | 'accepted'>
  outputPreparation: Pick<VoiceOutputPreparation, 'acquire' | 'release'>
  /** The start time of the page's latest ask, or 0. */
  lastAskStartedAt(): number
  taskNarrationEnabled(): boolean
  /** The user has switched Jarn's voice off. */
  isMuted(): boolean
  /** Returns an unsubscribe function. */
  onMuteChange(listener: () => void): () => void
  /** Receives a line that waited to be spoken when the user interrupted. Returns whether it took the line. */
  handOffHeldLine(line: string, cause: 'interrupted'): boolean
}

export interface LineOutput {
  /** Speech is audible, being generated or queued. */
  readonly speaking: boolean
  /** The voice is audible now. */
  readonly audible: boolean
  /** The voice is audible, the service's output is open, or an assistant item's audio has started. */
  readonly playing: boolean
  /** The line being spoken, for saying it again after a drop or an empty hold. Empty when there is none. */
  readonly lineInProgress: string
  /** The lines that were sent, but whose sound has not begun. An interrupt hands them over. */
  readonly unheardLines: readonly string[]

  speak(line: string, options?: SpeakOptions): boolean
  narrate(kind: NarrateKind, text: string): boolean
  deliverAnswer(facts: string, options?: AnswerOptions): boolean
  /** Asks the voice model for its own reply, now or when the response slot is free. */
  requestResponse(reason: string): void
  /** Speaks a line that a press cut off: past the duplicate guards, and in full if it was so before. */
  speakAgain(line: string): void
  /** Sends what has waited for the response slot. Called after a response or a tool call has ended. */
  drain(): void

  /** The voice model's "start_task" call started a task: says the start line unless the model spoke. */
  acknowledgeStart(ask: string): void
  /** A task started where none ran. */
  noteTaskStarted(): void

  /** Pairs the action ask of user turn `seq` with the reply to it. Null forgets the ask. */
  armOverride(ask: { ask: string; seq: number; deliverable: boolean } | null): void
  /** Forgets a reply that was judged before its ask arrived. */
  dropDenial(): void
  fireDenialOverride(ask: string, reply: string, kind: OverrideKind): boolean

  /** Marks what is playing as cut for that reason. Returns the assistant item to truncate, if any. */
  cutPlayback(reason: string): CutItem | undefined
  /** Drops every line that waits. With `handOff` they go to the owner's delivery queue first. */
  dropHeldLines(options: { handOff: boolean }): void
  /** Mutes the element that plays the voice. */
  setMuted(muted: boolean): void

  /** Plays and measures the service's audio. */
  attach(stream: MediaStream): void
  dispose(): void
}
