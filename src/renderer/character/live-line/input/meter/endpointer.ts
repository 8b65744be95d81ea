/*
 * Decides when a hands-free turn ends. Each level sample updates the speech span and the peak, and
 * then a verdict is drawn from the last voice heard and the words so far. Null means keep
 * listening.
 */
import { NO_SPEECH_MS, SpeechSpan } from '../../../../shared/microphone/speech-span.ts'
import { continuationEndpointMs } from '../turn-taking/end-of-turn.ts'

export const IN_SAMPLE_MS = 25
/** The longest turn, in time with a live microphone. */
export const VAD_MAX_TURN_MS = 120_000

export interface TurnEnd {
  commit: boolean
  reason: string
}

const mean = (levels: readonly number[]) => levels.reduce((sum, level) => sum + level, 0) / levels.length

/** Decides from the level and the words so far when a turn that no key holds is over. */
export class Endpointer {
  readonly #speech = new SpeechSpan(mean)
  #peak = 0

  /**
   * Time is counted in milliseconds of live microphone, not since the press. The allowed silence
   * is worked out anew from the partial words at each sample.
   */
  sample(rms: number, hotMs: number, partialTranscript: string): TurnEnd | null {
    this.#speech.sample(rms, hotMs, IN_SAMPLE_MS)
    this.#peak = Math.max(this.#peak, rms)
    return this.#verdict(hotMs, continuationEndpointMs(partialTranscript))
  }

  #verdict(hotMs: number, silenceMs: number): TurnEnd | null {
    const { lastVoiceMs } = this.#speech
    const [hot, peak] = [Math.round(hotMs), this.#peak.toFixed(3)]
    // With the last voice at 3000 ms and an allowed silence of 800 ms, the turn ends at the first
    // sample from 3800 ms on.
    if (lastVoiceMs !== undefined && hotMs - lastVoiceMs >= silenceMs) {
      console.log(
        `[jarn-latency] ptt-turn endpointed after ${hot}ms hot (silence ${silenceMs}ms, threshold ${this.#speech.threshold.toFixed(3)}, peak ${peak})`,
      )
      return { commit: true, reason: 'endpointer' }
    }
    // Applies only while no voice has been heard at all. Once there was some, only silence or the
    // ceiling ends the turn.
    if (lastVoiceMs === undefined && hotMs >= NO_SPEECH_MS) {
      console.log(
        `[jarn-latency] ptt-turn CANCELLED — ${hot}ms of open mic with nothing above ${this.#speech.threshold.toFixed(3)} (peak ${peak}); nothing was sent`,
      )
      return { commit: false, reason: 'no-speech' }
    }
    // The ceiling commits instead of cancelling, so speech in a room that stays loud is still
    // sent.
    if (hotMs < VAD_MAX_TURN_MS) return null
    console.log(
      `[jarn-latency] ptt-turn hit the ${VAD_MAX_TURN_MS}ms ceiling without the room ever going quiet (threshold ${this.#speech.threshold.toFixed(3)}, peak ${peak}), sending it as it stands`,
    )
    return { commit: true, reason: 'max-turn' }
  }
}
