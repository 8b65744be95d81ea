// What listening needs of the page's other areas.

import type { Recording } from '../../shared/microphone/pcm.ts'
import type { PttPrebufferResult } from '../../shared/microphone/prebuffer/prebuffer.ts'

/** The live voice line. Without one, every hold is recorded and transcribed here. */
export interface LineForListening {
  /** The line is listening to the user. */
  micOpen(): boolean
  /** A hands-free conversation is open, also while the line answers. */
  inConversation(): boolean
  /**
   * Offers a new hold to the line, and returns true when the line carries it. `readBuffered` returns the audio
   * since its previous call. The local recording goes on, so that the hold can still answer a held question.
   */
  beginPttCapture(heldSince: number, readBuffered: () => PttPrebufferResult): boolean
  /** The line that carried the hold went down before it had sent or dropped it. */
  lostPttCapture(): boolean
  /** Sends the carried hold as a turn. */
  endPttCapture(): void
  cancelPttCapture(reason: string): void
  /** A microphone capture begins: the line ends, or stops speaking and gives its microphone back. */
  yieldToMicCapture(): void
  runTapGreeting(): void
  /** Calls back when the line dropped before it had the words of a hold that it took. Returns an unsubscribe function. */
  onWordsLost(callback: () => void): () => void
}

export interface SpeechToText {
  /** Rejects with a message for the user when the speech service failed. */
  transcribe(recording: Recording | null): Promise<string>
  warmSttEdge(reason: string): unknown
}

export interface HeardWords {
  primeVoiceVocabulary(): unknown
  lastTranscriptGrounding(): { text: string; didYouMean?: string } | null
  noteHeardTranscript(text: string): void
}
