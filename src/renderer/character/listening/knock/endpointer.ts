import { clamp } from '../../../../shared/util/clamp.ts'
import { NO_SPEECH_MS, SpeechSpan } from '../../../shared/microphone/speech-span.ts'

const KNOCK_HANG_MS = 1200
export const KNOCK_MAX_TURN_MS = 30_000
/** A longer gap between samples is a stalled feed, not sound. */
const SAMPLE_MAX_MS = 150
/** In a longer gap between checks the page stood still, as while the computer sleeps. That is not silence. */
const CHECK_MAX_MS = 250

export type KnockVerdict = 'end' | 'no-speech' | 'max' | null

/** Decides from the microphone's level when the user has finished speaking. */
export class KnockEndpointer {
  /** The quietest level, because the knock itself is heard as well. */
  readonly #speech = new SpeechSpan((levels) => Math.min(...levels))
  /** The time since the start in which the page was running. */
  #openMs = 0
  #lastCheckAt: number
  #lastSampleAt: number | undefined

  constructor(startedAt: number) {
    this.#lastCheckAt = startedAt
  }

  sample(rms: number, now: number): KnockVerdict {
    if (!Number.isFinite(rms)) return this.check(now)
    const durationMs = clamp(now - (this.#lastSampleAt ?? now), 0, SAMPLE_MAX_MS)
    this.#lastSampleAt = now
    this.#passTimeUntil(now)
    this.#speech.sample(rms, this.#openMs, durationMs)
    return this.check(now)
  }

  /** Returns the verdict without a sample, so that a stalled feed still ends the turn. */
  check(now: number): KnockVerdict {
    this.#passTimeUntil(now)
    const { lastVoiceMs } = this.#speech
    if (lastVoiceMs === undefined) return this.#openMs >= NO_SPEECH_MS ? 'no-speech' : null
    if (this.#openMs - lastVoiceMs >= KNOCK_HANG_MS) return 'end'
    return this.#openMs >= KNOCK_MAX_TURN_MS ? 'max' : null
  }

  #passTimeUntil(now: number): void {
    this.#openMs += clamp(now - this.#lastCheckAt, 0, CHECK_MAX_MS)
    this.#lastCheckAt = now
  }
}
