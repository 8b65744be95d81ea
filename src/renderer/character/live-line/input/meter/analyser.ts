/*
 * Measures the microphone's loudness through an audio graph that ends in an analyser and plays
 * nothing. The context and analyser are built once by the setup, and the source is replaced
 * whenever the stream changes. If either step fails, the error is reported and readings become
 * null, so the line goes on without a meter.
 */
import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import { floatInputRms } from '../../../../shared/microphone/pcm.ts'

const FFT_SIZE = 1024

/** Reads the microphone's level beside the audio that goes to the voice service. Never throws. */
export class MicAnalyser {
  readonly #samples = new Float32Array(FFT_SIZE)
  #context: AudioContext | undefined
  #analyser: AnalyserNode | undefined
  #source: MediaStreamAudioSourceNode | undefined

  get context(): AudioContext | undefined {
    return this.#context
  }

  get contextState(): AudioContextState | 'none' {
    return this.#context?.state ?? 'none'
  }

  get isBuilt(): boolean {
    return this.#analyser !== undefined
  }

  setup(): void {
    try {
      this.#context = new AudioContext()
      this.#analyser = new AnalyserNode(this.#context, { fftSize: FFT_SIZE, smoothingTimeConstant: 0.8 })
    } catch (error) {
      console.warn('[jarn-realtime] level meter setup failed — no waveform, no input probe')
      reportError(error, 'mic.meter_setup_failed')
    }
  }

  attachLevelSource(stream: MediaStream | null): void {
    // The old source goes first. A failed attachment then leaves no source, and readings are null
    // instead of coming from the former stream.
    this.#source?.disconnect()
    this.#source = undefined
    if (!stream || !this.#context || !this.#analyser) return
    try {
      const source = this.#context.createMediaStreamSource(stream)
      source.connect(this.#analyser)
      // Stored only once it is connected, because a stored source is what marks the meter as
      // readable.
      this.#source = source
    } catch (error) {
      console.warn('[jarn-realtime] mic level source failed to attach — no waveform, no input probe')
      reportError(error, 'mic.meter_source_failed')
    }
  }

  resume(): void {
    this.#context?.resume().catch(() => {})
  }

  /** Null when nothing can be measured, which must not be taken for silence. */
  readRms(): number | null {
    // A suspended context is not processing the stream, so its samples would say nothing about the
    // room.
    if (!this.#analyser || !this.#source || this.contextState !== 'running') return null
    this.#analyser.getFloatTimeDomainData(this.#samples)
    return floatInputRms(this.#samples)
  }

  dispose(): void {
    // Detaches the source while the context still exists, then lets both go.
    this.attachLevelSource(null)
    this.#context?.close().catch(() => {})
    this.#context = undefined
    this.#analyser = undefined
  }
}
