import { createListeners } from '../../../shared/util/listeners.ts'

export type CapturePhase = 'idle' | 'recording' | 'transcribing'

/** What the window's one capture is doing. A hold and a microphone capture never run together. */
export class CaptureState {
  readonly #listeners = createListeners<[phase: CapturePhase]>('capture phase')
  #phase: CapturePhase = 'idle'

  /** Returns an unsubscribe function. */
  readonly onChange = this.#listeners.add
  readonly getPhase = (): CapturePhase => this.#phase

  setPhase(phase: CapturePhase): void {
    if (phase === this.#phase) return
    this.#phase = phase
    this.#listeners.emit(phase)
  }
}
