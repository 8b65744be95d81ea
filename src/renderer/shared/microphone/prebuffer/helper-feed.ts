import { isDigitalZero, msOfSamples } from '../pcm.ts'
import { AudioRing, type PrebufferEntry } from './hold-audio.ts'

const HELPER_ZERO_FAULT_MS = 400
const HELPER_DISTRUST_MS = 10 * 60_000

/** The native helper's microphone as a source: whether it is on, and whether it can be trusted. */
export class HelperFeed {
  readonly ring = new AudioRing()
  #on = false
  #distrustedUntil = 0
  #zeroMs = 0
  #heardSignal = false

  get on(): boolean {
    return this.#on
  }

  get distrusted(): boolean {
    return Date.now() < this.#distrustedUntil
  }

  noteState(on: boolean): void {
    this.#on = on && !this.distrusted
    if (!on || this.#on) return
    const seconds = Math.ceil((this.#distrustedUntil - Date.now()) / 1000)
    console.log(
      `[jarn-mic] ptt capture mode=device (helper distrusted for ${seconds}s more after an all-zero hold)`,
    )
  }

  beginHold(): void {
    this.#zeroMs = 0
    this.#heardSignal = false
  }

  /** Checks one chunk of a hold. Once the stream counts as dead, turns the helper off and returns the length of its zeros. */
  faultAfter({ b64, samples }: PrebufferEntry): number | null {
    this.#heardSignal ||= !isDigitalZero(b64)
    if (this.#heardSignal) return null
    this.#zeroMs += msOfSamples(samples)
    if (this.#zeroMs < HELPER_ZERO_FAULT_MS) return null
    this.#on = false
    this.#distrustedUntil = Date.now() + HELPER_DISTRUST_MS
    const zeroMs = Math.round(this.#zeroMs)
    console.warn(
      `[jarn-mic] ptt capture FAULT: the helper sent ${zeroMs}ms of exact digital zeros (a dead stream, not a quiet room) — re-opening this hold on the app's own device; helper off for ${HELPER_DISTRUST_MS / 60_000} min`,
    )
    return zeroMs
  }
}
