import { wordCount } from '../../../../shared/speech/word-count.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { pause } from '../../../../shared/util/pause.ts'
import { type HoldLevel, isAudibleHold } from '../../../shared/microphone/hold-level.ts'
import { prebufferToRecording } from '../../../shared/microphone/pcm.ts'
import type { PttPrebuffer, PttPrebufferResult } from '../../../shared/microphone/prebuffer/prebuffer.ts'
import {
  interactionAbandon,
  interactionEnd,
  interactionMark,
  interactionSample,
} from '../../../shared/trace/interaction-clock.ts'
import type { CaptureLine } from '../capture-line.ts'
import type { CaptureState } from '../capture-state.ts'
import type { HeardWords, SpeechToText } from '../neighbours.ts'
import type { Transcripts } from '../transcripts.ts'
import { PttTranscriptionOwner } from './transcription-owner.ts'

const PTT_MIN_COMMIT_MIC_MS = 300
const PTT_RELEASE_TAIL_MS = 200
const CAPTURE_FAULT_LINE =
  "I couldn't hear you: the mic sent no sound. If a call has it, try again or hang up."

/** Long enough to notice a misheard word and press Escape or the keys again. */
const showBeforeSendMs = (text: string) => Math.min(900, 250 + 40 * wordCount(text))

export interface ReleasedHoldsDeps {
  prebuffer: PttPrebuffer
  level: HoldLevel
  state: CaptureState
  line: CaptureLine
  transcripts: Transcripts
  transcriber: SpeechToText
  vocabulary: HeardWords
}

/** Takes a locally recorded hold from its release to its send. Only the newest hold is ever sent. */
export class ReleasedHolds {
  readonly #deps: ReleasedHoldsDeps
  readonly #owner: PttTranscriptionOwner
  #generation = 0
  #pending = false
  #isAudible = false

  constructor(deps: ReleasedHoldsDeps) {
    this.#deps = deps
    this.#owner = new PttTranscriptionOwner(() => deps.vocabulary.lastTranscriptGrounding())
  }

  /** A released hold has been neither sent nor dropped yet. */
  get pending(): boolean {
    return this.#pending
  }

  /** A hold in which the user spoke has been neither sent nor dropped yet. */
  get pendingSpeech(): boolean {
    return this.#pending && this.#isAudible
  }

  settle(heldMs: number): Promise<void> {
    return this.#asNewest(async (generation) => {
      // The audio of a very short hold may still be on its way.
      if (this.#deps.prebuffer.pttPrebufferMs() < PTT_MIN_COMMIT_MIC_MS) await pause(PTT_RELEASE_TAIL_MS)
      const audio = generation === this.#generation && this.#takeAudible(heldMs)
      if (audio) await this.#finishPttDictation(audio, generation)
    })
  }

  /** Takes a hold whose audio was found audible before. */
  settleRecorded(audio: PttPrebufferResult): Promise<void> {
    return this.#asNewest((generation) => this.#finishPttDictation(audio, generation))
  }

  /** Drops the released hold that is on its way, with its audio. Returns whether there was one. */
  supersede(): boolean {
    if (!this.#pending) return false
    this.#pending = false
    this.#generation += 1
    this.#owner.supersede()
    this.#deps.prebuffer.discardPttPrebuffer()
    return true
  }

  async #asNewest(work: (generation: number) => Promise<void>): Promise<void> {
    const generation = ++this.#generation
    this.#pending = true
    this.#isAudible = false
    try {
      await work(generation)
    } finally {
      if (generation === this.#generation) this.#pending = false
    }
  }

  /** Ends the turn, and returns null, when the hold has nothing to transcribe. */
  #takeAudible(heldMs: number): PttPrebufferResult | null {
    const { prebuffer, level, state, line, transcripts } = this.#deps
    const audio = prebuffer.stopPttPrebuffer()
    const audible = isAudibleHold(level.takePttPeak())
    const tooShort = audio.ms < PTT_MIN_COMMIT_MIC_MS
    if (audible && !tooShort) return audio

    const why = tooShort ? `below the commit floor (${audio.ms}ms)` : 'not audible'
    console.log(`[jarn-voice] ptt hold ${why}: nothing was transcribed`)
    if (audio.captureFault || (audio.digitalZero && !tooShort)) {
      console.warn(`[jarn-mic] ptt hold of ${heldMs}ms had a dead capture (exact digital zeros)`)
      line.showFault(CAPTURE_FAULT_LINE)
    } else {
      line.clear()
    }
    transcripts.drop()
    interactionEnd('no-audio')
    state.setPhase('idle')
    return null
  }

  /** Ends the turn with the reason why its words are not known. */
  #explain(failure: string): void {
    const { transcripts, line } = this.#deps
    transcripts.drop()
    interactionAbandon('asr-failed')
    line.showExplanation(failure)
  }

  async #finishPttDictation(audio: PttPrebufferResult, generation: number): Promise<void> {
    const { state, line, transcripts, transcriber, vocabulary } = this.#deps
    this.#isAudible = true
    interactionMark('captureStop')
    state.setPhase('transcribing')
    line.showTranscribing()
    let text: string | null
    try {
      text = await this.#owner.transcribe(
        generation,
        async () => transcriber.transcribe(prebufferToRecording(audio)),
        () => state.setPhase('idle'),
      )
    } catch (error) {
      if (generation === this.#generation) this.#explain(messageOf(error))
      return
    }
    if (text === null || generation !== this.#generation || transcripts.refuseSecret(text)) return
    if (!text) {
      line.clear()
      // The user did say something, so the intake tells them that it was lost.
      transcripts.send('')
      return
    }
    console.log(`[jarn-latency] ptt-dictation holdMs=${audio.ms} textLen=${text.length}`)
    const reading = this.#owner.didYouMean(text)
    if (reading) {
      transcripts.review(reading)
      return
    }

    vocabulary.noteHeardTranscript(text)
    line.showHeard(text)
    const shownAt = Date.now()
    await pause(showBeforeSendMs(text))
    if (generation !== this.#generation) return
    // Sending may stop a task, and a stop must not find this hold still on its way.
    this.#pending = false
    line.update({ listening: false, heard: false, thinking: true })
    interactionSample('voice.finalToSend', Date.now() - shownAt)
    transcripts.send(text)
  }
}
