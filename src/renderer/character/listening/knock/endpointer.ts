import { clamp } from '../../../../shared/util/clamp.ts'

const KNOCK_CALIBRATION_MS = 300
const KNOCK_ABSOLUTE_FLOOR = 0.008
const KNOCK_FLOOR_MULTIPLIER = 3
const KNOCK_THRESHOLD_CAP = 0.04
const KNOCK_ONSET_MS = 120
const KNOCK_HANG_MS = 1200
const KNOCK_NO_SPEECH_MS = 6000
export const KNOCK_MAX_TURN_MS = 30_000
/** A longer gap between samples is a stalled feed, not sound. */
const SAMPLE_MAX_MS = 150
/** In a longer gap between checks the page stood still, as while the computer sleeps. That is not silence. */
const CHECK_MAX_MS = 250

export type KnockVerdict = 'end' | 'no-speech' | 'max' | null

/** Decides from the microphone's level when the user has finished speaking. */
export class KnockEndpointer {
  /** The time since the start in which the page was running. */
  #openMs = 0
  #lastCheckAt: number
  #noiseFloor: number | undefined
  #threshold: number | undefined
  #onsetRunMs = 0
  #lastVoiceMs: number | undefined
  #lastSampleAt: number | undefined

  constructor(startedAt: number) {
    this.#lastCheckAt = startedAt
  }

  speechHeard(): boolean {
    return this.#lastVoiceMs !== undefined
  }

  sample(rms: number, now: number): KnockVerdict {
    if (!Number.isFinite(rms)) return this.check(now)
    const durationMs = clamp(now - (this.#lastSampleAt ?? now), 0, SAMPLE_MAX_MS)
    this.#lastSampleAt = now
    this.#passTimeUntil(now)
    if (this.#openMs < KNOCK_CALIBRATION_MS) {
      this.#noiseFloor = Math.min(this.#noiseFloor ?? rms, rms)
      return this.check(now)
    }

    const aboveNoise = (this.#noiseFloor ?? 0) * KNOCK_FLOOR_MULTIPLIER
    this.#threshold ??= clamp(aboveNoise, KNOCK_ABSOLUTE_FLOOR, KNOCK_THRESHOLD_CAP)
    const isVoice = rms >= this.#threshold
    this.#onsetRunMs = isVoice ? this.#onsetRunMs + durationMs : 0
    if (isVoice && (this.speechHeard() || this.#onsetRunMs >= KNOCK_ONSET_MS))
      this.#lastVoiceMs = this.#openMs
    return this.check(now)
  }

  /** Returns the verdict without a sample, so that a stalled feed still ends the turn. */
  check(now: number): KnockVerdict {
    this.#passTimeUntil(now)
    if (this.#lastVoiceMs === undefined) return this.#openMs >= KNOCK_NO_SPEECH_MS ? 'no-speech' : null
    if (this.#openMs - this.#lastVoiceMs >= KNOCK_HANG_MS) return 'end'
    return this.#openMs >= KNOCK_MAX_TURN_MS ? 'max' : null
  }

  #passTimeUntil(now: number): void {
    this.#openMs += clamp(now - this.#lastCheckAt, 0, CHECK_MAX_MS)
    this.#lastCheckAt = now
  }
}
