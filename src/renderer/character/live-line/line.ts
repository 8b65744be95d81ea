// What the parts of one line share. A file takes only the members that it uses: `Pick<Line, 'channel' | 'slot'>`.

import type { EventChannel } from './connection/event-channel.ts'
import type { LineAsks } from './parts/asks.ts'
import type { LineContext } from './parts/context.ts'
import type { LineInput } from './parts/input.ts'
import type { LineOutput } from './parts/output.ts'
import type { InterruptOptions } from './session.ts'
import type { Activity } from './state/activity.ts'
import type { ConversationRecord } from './state/conversation-record.ts'
import type { Owner } from './state/owner.ts'
import type { PendingVoiceGoal } from './state/pending-voice-goal.ts'
import type { ResponseSlot } from './state/response-slot.ts'
import type { UserTurns } from './state/user-turns.ts'

/** The owners of the line's state. They exist before the parts are built. */
export interface LineState {
  readonly pttMode: boolean
  readonly owner: Owner
  readonly channel: EventChannel
  readonly slot: ResponseSlot
  readonly turns: UserTurns
  readonly record: ConversationRecord
  readonly goal: PendingVoiceGoal
  readonly activity: Activity
}

export interface LineWindow {
  readonly isOpen: boolean
  open(ms?: number): boolean
  close(reason: string, options?: { keepDevice?: boolean }): void
}

export interface LineClosing {
  /** The user ended the conversation: the line stays connected, but says nothing and opens no window. */
  readonly closedByUser: boolean
  /** Returns true when the turn ended the conversation. The caller then does nothing more with it. */
  handleConversationClosing(text: string): boolean
  /** Clears `closedByUser` and unmutes the voice. */
  reopen(): void
}

export interface LineLife {
  /** The line was torn down. */
  readonly closed: boolean
  /** The connection is lost, but may still come back. */
  readonly inDropGrace: boolean
  /** Tears the line down and reports the status "error". Does nothing on a closed line. */
  fail(message: string): void
  cancelDeferredStop(reason: string): void
}

/** The parts refer to each other, so a part must not read another from the line while it is being built. */
export interface Line extends LineState {
  readonly output: LineOutput
  readonly input: LineInput
  readonly asks: LineAsks
  readonly context: LineContext
  readonly window: LineWindow
  readonly closing: LineClosing
  readonly life: LineLife
  interrupt(options?: InterruptOptions): void
}
