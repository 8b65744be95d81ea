import type { RealtimeSession } from '../session.ts'

type Unsubscribe = () => void

/** Why everything that waited to be said on the line was dropped. */
export type SilenceCause = 'stop' | 'workspace-ask' | 'direct-chat' | 'line-ended'

/** The window's one live voice line, as the window's other areas see it. */
export interface LineHost {
  /** The line's session while its status is "live", else null. */
  liveSession(): RealtimeSession | null
  /** Opens a line only to speak, unless one is live or opening. It leaves the island's view as it is. */
  attachAmbient(): void

  /** The line that the voice says now; empty when it is silent. */
  spokenLine(): string
  /** The user's words so far in the turn that the line is hearing. */
  userPartial(): string
  /** The voice is answering a turn of the user, or is still speaking. */
  isAnswering(): boolean
  clearAnswering(): void
  replyWindowOpen(): boolean

  /** Calls back when the line has turned live, after what the host itself had parked was handed to it. */
  onLive(callback: () => void): Unsubscribe
  onSilence(callback: (cause: SilenceCause) => void): Unsubscribe
  /** Calls back with every finished turn that the user speaks on the line. */
  onUserTurn(callback: (text: string) => void): Unsubscribe
  /** Calls back when the talk keys were tapped, not held. */
  onTap(callback: () => void): Unsubscribe
  /** Calls back with a line that must still be said: a caption that found no line, or one that was cut off. */
  onHeldLine(callback: (line: string) => void): Unsubscribe
}
