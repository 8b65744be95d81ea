import { createListeners } from '../../../shared/util/listeners.ts'

const PTT_AUDIBLE_PEAK_RMS = 0.002

export const isAudibleHold = (peak: number) => Number.isFinite(peak) && peak >= PTT_AUDIBLE_PEAK_RMS

/** The microphone level of the open hold and its peak, whichever capture carries the hold. */
export class HoldLevel {
  readonly #listeners = createListeners<[rms: number]>('hold level')
  #peak = 0

  /** Returns an unsubscribe function. */
  readonly onHoldLevel = this.#listeners.add

  notePttLevel(rms: number): void {
    if (!Number.isFinite(rms)) return
    this.#peak = Math.max(this.#peak, rms)
    this.#listeners.emit(rms)
  }

  takePttPeak(): number {
    const peak = this.#peak
    this.resetPttPeak()
    return peak
  }

  resetPttPeak(): void {
    this.#peak = 0
  }
}
