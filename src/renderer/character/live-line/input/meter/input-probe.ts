/*
 * Samples the microphone's level on an interval for the length of one capture, adds up statistics,
 * and asks the capture to end when a limit is met. Each tick checks the wall clock first and takes
 * a sample only if that limit is not reached. A held capture can then end only by its hot-time
 * ceiling, while one that no key holds is judged by the endpointer. The timer runs until `stop` is
 * called, so the owner must call it once the capture is over; past a limit, `end` would otherwise
 * be called again on later ticks.
 */
import { reportError } from '../../../../shared/analytics/error-reporting.ts'
import type { LineMicrophone } from '../microphone/line-microphone.ts'
import type { AdaptiveEnergyVad } from '../turn-taking/energy-vad.ts'
import type { MicAnalyser } from './analyser.ts'
import { Endpointer, IN_SAMPLE_MS, type TurnEnd, VAD_MAX_TURN_MS } from './endpointer.ts'

/** A longer gap between samples is a starved timer, not time with a live microphone. */
const IN_TICK_STALL_MS = 250
/**
 * Counted from the capture's `startedAt` whatever the microphone does, so it also ends a capture
 * whose hot time never grows.
 */
const VAD_WALLCLOCK_MAX_TURN_MS = 150_000

interface InputProbeDeps {
  analyser: Pick<MicAnalyser, 'readRms' | 'resume' | 'contextState' | 'isBuilt'>
  microphone: Pick<LineMicrophone, 'isHot' | 'released'>
  vad: AdaptiveEnergyVad
  partialTranscript(): string
  notePttLevel(rms: number): void
}

export interface ProbedCapture {
  startedAt: number
  /** A key holds the capture open, so silence does not end it. */
  held: boolean
  end(how: TurnEnd): void
}

export interface InputStats {
  hotMs: number
  samples: number
  peak: number
  meanRms: number
  contextState: string
}

/** Measures what the microphone hears during one capture, and ends a capture that nothing else will end. */
export class InputProbe {
  readonly #deps: InputProbeDeps
  readonly #capture: ProbedCapture
  readonly #endpointer = new Endpointer()
  readonly #timer: ReturnType<typeof setInterval>
  #hotMs = 0
  #samples = 0
  #peak = 0
  #sum = 0
  /**
   * Undefined whenever the last tick had no level to read, so the next sample adds 0 ms instead of
   * the time spent without a live microphone.
   */
  #lastSampleAt: number | undefined

  constructor(deps: InputProbeDeps, capture: ProbedCapture) {
    this.#deps = deps
    this.#capture = capture
    deps.analyser.resume()
    this.#timer = setInterval(() => {
      const end = this.#backstop() ?? this.#sample()
      if (end) capture.end(end)
    }, IN_SAMPLE_MS)
  }

  stop(): InputStats {
    clearInterval(this.#timer)
    // Without samples the divisor becomes 1, which makes the mean 0 instead of NaN.
    return {
      hotMs: Math.round(this.#hotMs),
      samples: this.#samples,
      peak: this.#peak,
      meanRms: this.#sum / (this.#samples || 1),
      contextState: this.#deps.analyser.contextState,
    }
  }

  #sample(): TurnEnd | null {
    const { analyser, microphone, vad, partialTranscript, notePttLevel } = this.#deps
    const rms = microphone.isHot ? analyser.readRms() : null
    if (rms === null) {
      this.#lastSampleAt = undefined
      return null
    }
    const now = Date.now()
    // The first sample after a break adds 0 ms, a gap of 100 ms adds 100, and a gap of 130,000 ms
    // adds only 250.
    this.#hotMs += Math.min(now - (this.#lastSampleAt ?? now), IN_TICK_STALL_MS)
    this.#lastSampleAt = now
    this.#peak = Math.max(this.#peak, rms)
    this.#sum += rms
    this.#samples++

    if (this.#capture.held) {
      notePttLevel(rms)
      return this.#holdCeiling()
    }
    // The verdict is ignored because the endpointer decides the end; the call still feeds the
    // level to the adaptive detector.
    vad.isSpeechRms(rms)
    return this.#endpointer.sample(rms, this.#hotMs, partialTranscript())
  }

  #holdCeiling(): TurnEnd | null {
    if (this.#hotMs < VAD_MAX_TURN_MS) return null
    console.warn(
      `[jarn-latency] ptt-turn hit the ${VAD_MAX_TURN_MS}ms ceiling while the key was still held, a release was almost certainly lost; sending what was said and closing the mic`,
    )
    reportError('a held push-to-talk turn hit the hot-mic ceiling without a release', {
      where: 'ptt.hold_ceiling',
      level: 'warning',
      data: { hotMs: Math.round(this.#hotMs), released: this.#deps.microphone.released },
    })
    // A commit, so that the words spoken before the lost release are sent and not dropped.
    return { commit: true, reason: 'hold-ceiling' }
  }

  #backstop(): TurnEnd | null {
    if (Date.now() - this.#capture.startedAt < VAD_WALLCLOCK_MAX_TURN_MS) return null
    const { contextState: ctx, isBuilt: analyser } = this.#deps.analyser
    const { isHot: micHot, released } = this.#deps.microphone
    const [hotMs, samples] = [Math.round(this.#hotMs), this.#samples]
    console.warn(
      `[jarn-latency] ptt-turn hit the ${VAD_WALLCLOCK_MAX_TURN_MS}ms WALL-CLOCK backstop (hot=${hotMs}ms, samples=${samples}, ctx=${ctx}, analyser=${analyser ? 'yes' : 'no'}, micHot=${micHot}, held=${this.#capture.held}), no audio ever reached the ceiling; closing the mic`,
    )
    reportError('a push-to-talk turn was closed by the wall-clock backstop', {
      where: 'ptt.endpointer_starved',
      level: 'warning',
      data: { hotMs, samples, ctx, analyser, micHot, released },
    })
    return { commit: true, reason: 'wallclock-backstop' }
  }
}
