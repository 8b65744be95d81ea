import { shouldTriggerBargeIn } from '../turn-taking/barge-in.ts'
import type { AdaptiveEnergyVad } from '../turn-taking/energy-vad.ts'
import type { MicAnalyser } from './analyser.ts'

const LEVEL_MIN_INTERVAL_MS = 33

interface LevelLoopDeps {
  pttMode: boolean
  analyser: Pick<MicAnalyser, 'readRms'>
  vad: AdaptiveEnergyVad
  channelOpen(): boolean
  capturing(): boolean
  /** The voice is playing and the microphone is not muted. */
  canBargeIn(): boolean
  bluetoothOutput(): boolean
  partialTranscript(): string
  interrupt(reason: string): void
  onLevel(rms: number): void
}

/** Reports the microphone's level, and on a hands-free line interrupts the voice when the user talks over it. */
export class LevelLoop {
  readonly #deps: LevelLoopDeps
  #frame: number | undefined
  #sentAt = 0
  #speechRunMs = 0
  #onsetAt: number | undefined

  constructor(deps: LevelLoopDeps) {
    this.#deps = deps
  }

  /** A push-to-talk line stops the loop between holds, so each press starts it again. */
  start(): void {
    this.#frame ??= requestAnimationFrame(() => {
      this.#frame = undefined
      this.start()
      this.#step()
    })
  }

  stop(): void {
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame)
    this.#frame = undefined
    this.#deps.onLevel(0)
  }

  /** Returns when the user began to talk over the voice, if they did, and starts the count again. */
  takeBargeInOnset(): number | undefined {
    const onsetAt = this.#onsetAt
    this.#endRun()
    return onsetAt
  }

  #step(): void {
    const { pttMode, analyser, channelOpen, capturing, onLevel } = this.#deps
    if (Date.now() - this.#sentAt < LEVEL_MIN_INTERVAL_MS) return
    this.#sentAt = Date.now()
    if (!channelOpen()) onLevel(0)
    else if (pttMode && !capturing()) this.stop()
    else {
      const rms = analyser.readRms() ?? 0
      if (!pttMode) this.#listenForBargeIn(rms)
      onLevel(rms)
    }
  }

  #listenForBargeIn(rms: number): void {
    const { vad, canBargeIn, bluetoothOutput, partialTranscript, interrupt } = this.#deps
    // Every frame is judged, so that the noise floor follows the room while the voice is silent.
    const isSpeech = vad.isSpeechRms(rms)
    const responding = canBargeIn()
    if (isSpeech && responding) {
      this.#onsetAt ??= Date.now()
      this.#speechRunMs += LEVEL_MIN_INTERVAL_MS
    } else this.#endRun()

    const { trigger, reason } = shouldTriggerBargeIn({
      responding,
      sustainedSpeechMs: this.#speechRunMs,
      bluetoothEchoRisk: bluetoothOutput(),
      transcript: partialTranscript(),
    })
    if (!trigger) return
    interrupt(`voice barge-in (${reason})`)
    this.#endRun()
  }

  #endRun(): void {
    this.#speechRunMs = 0
    this.#onsetAt = undefined
  }
}
