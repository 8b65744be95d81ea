import { clamp } from '../../../../../shared/util/clamp.ts'
import { continuationEndpointMs } from '../turn-taking/end-of-turn.ts'

export const IN_SAMPLE_MS = 25
/** The longest turn, in time with a live microphone. */
export const VAD_MAX_TURN_MS = 120_000
const VAD_CALIBRATION_MS = 300
const VAD_ABSOLUTE_FLOOR = 0.008
const VAD_FLOOR_MULTIPLIER = 3
/** Keeps speech detectable when the user already talked during the calibration. */
const VAD_THRESHOLD_CAP = 0.12
const VAD_ONSET_MS = 100
const VAD_NO_SPEECH_MS = 6000

export interface TurnEnd {
  commit: boolean
  reason: string
}

/** Decides from the level and the words so far when a turn that no key holds is over. */
export class Endpointer {
  #noiseSum = 0
  #noiseSamples = 0
  #onsetRunMs = 0
  #peak = 0
  /** Undefined until speech was heard. */
  #lastVoicedMs: number | undefined

  sample(rms: number, hotMs: number, partialTranscript: string): TurnEnd | null {
    if (hotMs < VAD_CALIBRATION_MS) {
      this.#noiseSum += rms
      this.#noiseSamples++
      return null
    }
    const noise = this.#noiseSum / (this.#noiseSamples || 1)
    const threshold = clamp(noise * VAD_FLOOR_MULTIPLIER, VAD_ABSOLUTE_FLOOR, VAD_THRESHOLD_CAP)
    this.#peak = Math.max(this.#peak, rms)
    const isVoiced = rms >= threshold
    this.#onsetRunMs = isVoiced ? this.#onsetRunMs + IN_SAMPLE_MS : 0
    if (isVoiced && (this.#lastVoicedMs !== undefined || this.#onsetRunMs >= VAD_ONSET_MS))
      this.#lastVoicedMs = hotMs
    return this.#verdict(hotMs, threshold.toFixed(3), continuationEndpointMs(partialTranscript))
  }

  #verdict(hotMs: number, threshold: string, silenceMs: number): TurnEnd | null {
    const [hot, peak] = [Math.round(hotMs), this.#peak.toFixed(3)]
    if (this.#lastVoicedMs !== undefined && hotMs - this.#lastVoicedMs >= silenceMs) {
      console.log(
        `[jarn-latency] ptt-turn endpointed after ${hot}ms hot (silence ${silenceMs}ms, threshold ${threshold}, peak ${peak})`,
      )
      return { commit: true, reason: 'endpointer' }
    }
    if (this.#lastVoicedMs === undefined && hotMs >= VAD_NO_SPEECH_MS) {
      console.log(
        `[jarn-latency] ptt-turn CANCELLED — ${hot}ms of open mic with nothing above ${threshold} (peak ${peak}); nothing was sent`,
      )
      return { commit: false, reason: 'no-speech' }
    }
    if (hotMs < VAD_MAX_TURN_MS) return null
    console.log(
      `[jarn-latency] ptt-turn hit the ${VAD_MAX_TURN_MS}ms ceiling without the room ever going quiet (threshold ${threshold}, peak ${peak}), sending it as it stands`,
    )
    return { commit: true, reason: 'max-turn' }
  }
}
