import { clamp } from '../../../shared/util/clamp.ts'

const CALIBRATION_MS = 300
const ABSOLUTE_FLOOR = 0.008
const FLOOR_MULTIPLIER = 3
/** Keeps speech detectable when the user already talked during the calibration. */
const THRESHOLD_CAP = 0.12
/** Shorter sounds, such as a click, are no speech. */
const ONSET_MS = 120
/** A turn in which nothing was said ends after this time. */
export const NO_SPEECH_MS = 6000

/** Finds in the levels of an open microphone whether the user speaks, and when they last did. */
export class SpeechSpan {
  readonly #noiseOf: (levels: readonly number[]) => number
  readonly #calibration: number[] = []
  #threshold: number | undefined
  #onsetMs = 0
  #lastVoiceMs: number | undefined

  /** `noiseOf` returns the noise of the room from the levels of the first moment. */
  constructor(noiseOf: (levels: readonly number[]) => number) {
    this.#noiseOf = noiseOf
  }

  get threshold(): number {
    const noise = this.#calibration.length > 0 ? this.#noiseOf(this.#calibration) : 0
    this.#threshold ??= clamp(noise * FLOOR_MULTIPLIER, ABSOLUTE_FLOOR, THRESHOLD_CAP)
    return this.#threshold
  }

  /** Undefined until speech was heard. */
  get lastVoiceMs(): number | undefined {
    return this.#lastVoiceMs
  }

  /** Takes the level of the last `durationMs`, `atMs` after the microphone has opened. */
  sample(rms: number, atMs: number, durationMs: number): void {
    if (atMs < CALIBRATION_MS) {
      this.#calibration.push(rms)
      return
    }
    const isVoice = rms >= this.threshold
    this.#onsetMs = isVoice ? this.#onsetMs + durationMs : 0
    if (isVoice && (this.#lastVoiceMs !== undefined || this.#onsetMs >= ONSET_MS)) this.#lastVoiceMs = atMs
  }
}
