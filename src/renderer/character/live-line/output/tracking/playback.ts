/*
 * Plays the voice through a borrowed audio element and measures its loudness on a side branch. The
 * element is acquired at the first attach and kept for later streams, while the probe is rebuilt
 * for each one. Disposal gives the element back and ends the mute subscription, so it comes last.
 */
import { floatInputRms } from '../../../../shared/microphone/pcm.ts'
import { trace } from '../../../../shared/trace/tracer.ts'
import type { OutputServices } from '../../parts/output.ts'

/**
 * Sizes both the analyser's window and the buffer it fills; if they differed, a reading could
 * include stale samples. It must be a power of two. At 48 kHz it covers about 11 ms.
 */
const PROBE_SAMPLES = 512

interface Probe {
  context: AudioContext
  source: MediaStreamAudioSourceNode
  analyser: AnalyserNode
}

type PlaybackServices = Pick<OutputServices, 'outputPreparation' | 'isMuted' | 'onMuteChange'>

/** Plays the service's audio stream and reads its level. */
export class Playback {
  readonly #services: PlaybackServices
  readonly #samples = new Float32Array(PROBE_SAMPLES)
  readonly #disposed = new AbortController()
  #element: HTMLAudioElement | undefined
  #probe: Probe | undefined
  /**
   * Kept apart from the service's own mute, so that lifting one does not lift the other.
   */
  #muted = false

  constructor(services: PlaybackServices) {
    this.#services = services
    // Passing the flag back leaves it as it is, but makes the element follow the service's new
    // mute state at once.
    const unsubscribe = services.onMuteChange(() => this.setMuted(this.#muted))
    this.#disposed.signal.addEventListener('abort', unsubscribe)
  }

  attach(stream: MediaStream, context: AudioContext | undefined): void {
    this.#element ??= this.#acquire()
    const attachedAt = performance.now()
    // The element is handed back on disposal, so a listener that has not fired by then must come
    // off with it.
    this.#element.addEventListener(
      'playing',
      () => trace.instant('voice.outputPlaying', { ms: Math.round(performance.now() - attachedAt) }),
      { once: true, signal: this.#disposed.signal },
    )
    Object.assign(this.#element, { autoplay: true, muted: this.#isSilent(), srcObject: stream })
    this.#attachProbe(stream, context)
  }

  setMuted(muted: boolean): void {
    this.#muted = muted
    if (this.#element) this.#element.muted = this.#isSilent()
  }

  /** Returns null when nothing can be measured, which must not be taken for silence. */
  readRms(): number | null {
    // A context that isn't running does not process the stream, so its samples say nothing about
    // the voice.
    if (this.#probe?.context.state !== 'running') return null
    this.#probe.analyser.getFloatTimeDomainData(this.#samples)
    return floatInputRms(this.#samples)
  }

  dispose(): void {
    this.#disposed.abort()
    this.#detachProbe()
    if (this.#element) this.#services.outputPreparation.release(this.#element)
    this.#element = undefined
  }

  #isSilent(): boolean {
    return this.#muted || this.#services.isMuted()
  }

  #acquire(): HTMLAudioElement {
    const { element, preparation } = this.#services.outputPreparation.acquire()
    const { status, reason, ageMs } = preparation
    console.log(
      `[jarn-latency] voice-output ${status} (${reason}${ageMs === null ? '' : `, ${Math.round(ageMs)}ms old`})`,
    )
    return element
  }

  #attachProbe(stream: MediaStream, context: AudioContext | undefined): void {
    // Comes before the context check, so that without a context no probe stays on the previous
    // stream.
    this.#detachProbe()
    if (!context) return
    try {
      const analyser = context.createAnalyser()
      analyser.fftSize = PROBE_SAMPLES
      const source = context.createMediaStreamSource(stream)
      // The analyser is not connected to the destination: the element already makes the sound, and
      // a second path would ignore its mute.
      source.connect(analyser)
      this.#probe = { context, source, analyser }
    } catch {
      // The voice plays without the probe; utterances then follow the service's events alone.
    }
  }

  #detachProbe(): void {
    this.#probe?.source.disconnect()
    this.#probe = undefined
  }
}
