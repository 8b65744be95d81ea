import { TAP_DEFER_MS } from '../../../../shared/ipc/ptt.ts'
import { prepareInput } from '../../../shared/bridge/prepare-input.ts'
import { isAudibleHold } from '../../../shared/microphone/hold-level.ts'
import type { PttPrebufferResult } from '../../../shared/microphone/prebuffer/prebuffer.ts'
import { interactionBegin, interactionEnd, interactionMark } from '../../../shared/trace/interaction-clock.ts'
import { KNOCK_NO_SPEECH_REASON } from '../knock/knock-turn.ts'
import type { LineForListening } from '../neighbours.ts'
import type { PttCaptions } from './captions.ts'
import { ReleasedHolds, type ReleasedHoldsDeps } from './released-holds.ts'

const PTT_TAP_GREET_MAX_MS = 200
const RT_CANCEL_NOTICE_MIN_MS = 600
const UNSENT_NOTICE = 'What you said before was not sent.'
export const STOP_REASON = 'notch-stop'

interface PttTurnDeps extends ReleasedHoldsDeps {
  liveLine: LineForListening
  captions: PttCaptions
  resolveTargetApp(): Promise<string | null>
}

interface Turn {
  downAt: number
  /** The live line carries the hold. */
  carried: boolean
}

/** The push-to-talk turn from its press to its release or cancel, whether the keys, the pill or a knock opened it. */
export class PttTurn {
  readonly #deps: PttTurnDeps
  readonly #released: ReleasedHolds
  #turn: Turn | null = null
  /** The audio of the last hold that the line took, in case the line drops before it has the words. */
  #sent: PttPrebufferResult | null = null
  #keyDownAt = 0

  constructor(deps: PttTurnDeps) {
    this.#deps = deps
    this.#released = new ReleasedHolds(deps)
  }

  get isOpen(): boolean {
    return this.#turn !== null
  }

  /** A turn is open, or a released one has not been sent yet. */
  get isBusy(): boolean {
    return this.isOpen || this.#released.pending
  }

  noteKeyDown(at: number): void {
    this.#keyDownAt = at
  }

  /** A press during an open turn, such as a knock's, continues that turn. */
  press(): void {
    const { prebuffer, level, state, line, transcripts, liveLine, captions, resolveTargetApp } = this.#deps
    const keyDownAt = this.#keyDownAt || Date.now()
    this.#keyDownAt = 0
    if (this.#turn) return

    this.forgetSent()
    const isUnsent = this.#released.pendingSpeech
    this.#released.supersede()
    transcripts.drop()
    interactionBegin('mic', keyDownAt)
    // First, because opening the page's own device can block for a moment.
    line.showListening(isUnsent ? UNSENT_NOTICE : '')
    level.resetPttPeak()
    prebuffer.startPttPrebuffer({ hold: true, keyDownAt })
    const carried = liveLine.beginPttCapture(keyDownAt, prebuffer.pttPrebufferReader())
    // A page that was busy during the whole hold reads its press and its release together.
    const downAt = Math.min(Date.now(), keyDownAt + TAP_DEFER_MS)
    const turn = { downAt, carried }
    this.#turn = turn
    state.setPhase(turn.carried ? 'idle' : 'recording')
    if (!turn.carried) void captions.start()
    void resolveTargetApp().then((targetApp) => this.#turn === turn && line.update({ targetApp }))
  }

  endPttTurn(): void {
    const { transcripts, liveLine } = this.#deps
    const turn = this.#close()
    if (!turn) return
    interactionMark('release')
    prepareInput('release')
    const answersQuestion = transcripts.answerHeldQuestion()
    const wasTap = turn.heldMs > 0 && turn.heldMs < PTT_TAP_GREET_MAX_MS
    if (turn.carried && !liveLine.lostPttCapture() && this.#releaseOnLine(answersQuestion, wasTap)) return

    if (wasTap) {
      console.log(`[jarn-voice] ptt hold of ${turn.heldMs}ms was a tap, not an ask`)
      this.#discard('tap')
      liveLine.runTapGreeting()
      return
    }
    void this.#released.settle(turn.heldMs)
  }

  cancelPttTurn(reason: string): void {
    const { line, liveLine } = this.#deps
    const turn = this.#close()
    if (!turn) return
    this.#discard('cancelled')
    if (turn.carried) liveLine.cancelPttCapture(reason)
    const isQuiet = reason === STOP_REASON || reason === KNOCK_NO_SPEECH_REASON
    if (!isQuiet && turn.heldMs >= RT_CANCEL_NOTICE_MIN_MS) line.showNotice('Cancelled. Nothing was sent.')
    console.log(`[jarn-voice] ptt turn cancelled (${reason}) after ${turn.heldMs}ms`)
  }

  forgetSent(): void {
    this.#sent = null
  }

  /** Transcribes here the hold whose words the line has lost. */
  recoverSent(): void {
    const audio = this.#sent
    this.forgetSent()
    if (!audio?.chunks.length || this.isBusy) return
    console.log('[jarn-voice] the line dropped before it had the words of a hold: transcribing it here')
    void this.#released.settleRecorded(audio)
  }

  /** Cancels the open turn, and also a released one that has not been sent yet. */
  abandon(reason: string): void {
    this.forgetSent()
    this.cancelPttTurn(reason)
    if (this.#released.supersede()) this.#discard('cancelled')
  }

  #close(): { heldMs: number; carried: boolean } | null {
    const turn = this.#turn
    if (!turn) return null
    this.#turn = null
    this.#deps.captions.stop()
    return { heldMs: Date.now() - turn.downAt, carried: turn.carried }
  }

  /** Returns false when the hold is to be transcribed locally after all. */
  #releaseOnLine(answersQuestion: boolean, wasTap: boolean): boolean {
    const { level, prebuffer, line, transcripts, liveLine } = this.#deps
    const peak = level.takePttPeak()
    // After a hold that arrives only with its release, the helper's audio is still on its way.
    if (!isAudibleHold(peak) && !wasTap && prebuffer.pttPrebufferMs() === 0) {
      liveLine.cancelPttCapture('late-audio')
      return false
    }
    if (!isAudibleHold(peak)) {
      console.log('[jarn-voice] ptt hold not audible: nothing was sent')
      liveLine.cancelPttCapture('no-audio')
      this.#discard('no-audio')
      return true
    }
    if (answersQuestion) {
      liveLine.cancelPttCapture('answering-an-open-question')
      level.notePttLevel(peak)
      return false
    }
    // First, because the line may still read the audio that its own microphone missed.
    liveLine.endPttCapture()
    this.#sent = prebuffer.stopPttPrebuffer()
    transcripts.drop()
    line.clear()
    return true
  }

  #discard(outcome: string): void {
    const { prebuffer, level, state, line, transcripts } = this.#deps
    prebuffer.discardPttPrebuffer()
    level.resetPttPeak()
    transcripts.drop()
    interactionEnd(outcome)
    state.setPhase('idle')
    line.clear()
  }
}
