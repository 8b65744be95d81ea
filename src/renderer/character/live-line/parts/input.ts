// What the rest of a line may ask of its input (`input/`): the microphone, holds and the transcript gate.

import type { MicChooser } from '../../../shared/microphone/choice/mic-chooser.ts'
import type { PttPrebufferResult } from '../../../shared/microphone/prebuffer/prebuffer.ts'

/** Returns what the owner has recorded of a hold since the last call. Called until the line's microphone is live. */
export type LateHead = () => Pick<PttPrebufferResult, 'chunks' | 'ms' | 'endAt'> | null

export interface CaptureEnd {
  committed: boolean
  reason: string
}

/** Objects of the page that outlive a line. */
export interface InputServices {
  mediaDevices: Pick<MediaDevices, 'getUserMedia' | 'addEventListener'>
  jarn: Pick<Window['jarn'], 'reportMicFailure' | 'setRealtimeMicKind'>
  storage: Pick<Storage, 'getItem'>
  micChooser: Pick<
    MicChooser,
    'chooseMicDevice' | 'describeMicInputs' | 'noteInputOk' | 'noteInputFaint' | 'noteInputSilent'
  >
  /** Receives the level of a held capture. The page drops a hold whose peak stays inaudible. */
  notePttLevel(rms: number): void
}

export interface LineInput {
  readonly capturing: boolean
  readonly muted: boolean
  readonly deviceOpen: boolean
  /** The output is a Bluetooth device, whose echo would interrupt the voice. */
  readonly bluetoothOutput: boolean
  readonly gateArmed: boolean
  /** The level meter's context, which also serves the output probe. */
  readonly audioContext: AudioContext | undefined

  /**
   * Builds the level meter and, unless `lazy`, opens the microphone. Rejects with an error whose message is for
   * the user. A device that opens after `dispose` is closed again.
   */
  open(options: { lazy: boolean }): Promise<{ track: MediaStreamTrack | null; meterMs: number }>
  /** Receives the sender into which later tracks are swapped. */
  attachSender(sender: RTCRtpSender): void

  /** With `held` false no release is expected, and the end of speech ends the capture. */
  beginPttCapture(
    heldSince?: number,
    prebuffer?: PttPrebufferResult | null,
    lateHead?: LateHead | null,
    options?: { held?: boolean },
  ): boolean
  endPttCapture(): void
  cancelPttCapture(reason: string): void
  setPttDrawing(on: boolean): void
  setMuted(muted: boolean): void

  /** Gives the device back now. */
  releaseMic(): void
  /** Restarts the delay after which a push-to-talk line gives the device back. */
  releaseMicSoon(): void
  /** A conversation window opened: opens the device if it must, calls `onLive`, and makes the microphone live. */
  windowOpened(onLive?: () => void): void
  /** A conversation window closed. Without `keepDevice` the track is disabled and released soon. */
  windowClosed(options: { keepDevice: boolean }): void
  /** The audio service ended, and with it the open device. */
  audioServiceGone(): void

  armTranscriptGate(reason: string, alreadyCommitted?: boolean): void
  /** Returns true when the gate waited for this transcript, and has decided whether to answer it. */
  settleTranscriptGate(text: string, itemId: string): boolean
  clearTranscriptGate(reason: string): void
  /** A new answer was sent, so the line that a press cut off is not said again. */
  forgetPressCutLine(): void

  /** The line was interrupted: ends the barge-in run, and records a barge-in when the voice was audible. */
  noteInterrupt(cut: { audible: boolean; itemId?: string; audioEndMs?: number }): void
  /** Keeps an unanswered turn to join it with the user's next words. Null forgets it. */
  holdUnspoken(text: string | null): void

  dispose(): void
}
