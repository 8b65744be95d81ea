import {
  interactionFallback,
  interactionMark,
  interactionOwnsOutput,
} from '../../../../shared/trace/interaction-clock.ts'
import type { Line } from '../../line.ts'
import { masked } from '../../state/masked.ts'
import type { Script, VoiceResponse, VoiceResponses } from '../voice-responses.ts'
import { Captions } from './captions.ts'
import { judgeUtterance } from './judge.ts'

const PROBE_TICK_MS = 100
const OUT_SPEAKING_RMS = 0.004
const OUT_TICK_STALL_MS = 450
/** Longer than the pause between two sentences. */
const OUT_DRAINED_MS = 350

interface OutputUtterance {
  readonly startedAt: number
  openedBy: 'server' | 'waveform'
  response: VoiceResponse | undefined
  /** Set when the service has stopped sending. The sound goes on until the receive buffer has drained. */
  endedReason?: 'complete' | 'cut'
  cause: string
  lastLoud: number
  lastTick: number
  measured: boolean
  samples: number
  sum: number
  peak: number
}

interface UtteranceDeps {
  line: Pick<Line, 'channel' | 'owner' | 'slot' | 'activity'>
  responses: VoiceResponses
  readRms(): number | null
  onClosed(): void
  /** The service stopped the voice, because it heard the user speak. */
  onTalkedOver(): void
}

/** Tracks what the user hears, from the service's events and the level of its audio. */
export class Utterances {
  readonly #deps: UtteranceDeps
  readonly #captions: Captions
  #open: OutputUtterance | undefined
  #probeTimer: ReturnType<typeof setInterval> | undefined

  constructor(deps: UtteranceDeps) {
    this.#deps = deps
    this.#captions = new Captions(deps.line.owner)
    const { channel } = deps.line
    channel.on('output_audio_buffer.started', ({ response_id }) => this.#serverStarted(response_id))
    channel.on('output_audio_buffer.stopped', ({ response_id }) => this.#serverStopped(response_id))
    channel.on('output_audio_buffer.cleared', ({ response_id }) => this.#serverCleared(response_id))
  }

  /** The last moments of a cut utterance do not count. */
  get audible(): boolean {
    return this.#open !== undefined && this.#open.endedReason !== 'cut'
  }

  /** What is audible now. `sending` is false once the service has sent all of it. */
  get current(): { response: VoiceResponse | undefined; playedMs: number; sending: boolean } | undefined {
    if (!this.#open || !this.audible) return undefined
    const { response, startedAt, endedReason } = this.#open
    return { response, playedMs: Math.max(0, Date.now() - startedAt), sending: !endedReason }
  }

  /** The scripts that the service has, but whose sound has not begun. */
  get unheard(): Script[] {
    const { line, responses } = this.#deps
    const { active } = line.slot
    const playing = this.current?.response
    const scripts = responses.unplayed.flatMap((response) =>
      response !== playing && response.script ? response.script : [],
    )
    const requested = active?.id ? undefined : responses.scriptOf(active)
    return requested ? [...scripts, requested] : scripts
  }

  startProbe(): void {
    this.#probeTimer ??= setInterval(() => this.#sample(), PROBE_TICK_MS)
  }

  /** Records that the line is clearing the service's audio buffer. */
  cut(cause: string): void {
    this.#deps.responses.cleared()
    if (!this.#open || !this.audible) return
    this.#open.endedReason = 'cut'
    this.#open.cause = cause
    this.#captions.freeze()
  }

  dispose(): void {
    clearInterval(this.#probeTimer)
    if (this.#open) {
      this.#open.endedReason ??= 'cut'
      this.#open.cause ||= 'session teardown'
      this.#close(true)
      this.#deps.line.owner.notify('onReadAlong', null)
    }
    this.#captions.dispose()
  }

  #serverStarted(responseId: string | null | undefined): void {
    const { responses } = this.#deps
    const response = responses.get(responseId)
    // The clear that a guard sent is already on its way.
    if (response?.cut && response.played) return
    if (this.#open?.openedBy === 'waveform' && this.audible) {
      this.#open.openedBy = 'server'
      this.#open.response = response ?? this.#open.response
    } else {
      this.#close(true)
      this.#begin('server', response ?? responses.unplayed[0])
    }
    if (response) responses.playing(response)
  }

  #serverStopped(responseId: string | null | undefined): void {
    const { responses } = this.#deps
    const response = responses.get(responseId) ?? this.#open?.response
    // The end of an earlier response may be reported after the start of the next.
    if (response?.played && response !== this.#open?.response) return
    if (response) {
      responses.playing(response)
      response.played = true
    }
    if (this.#open) this.#open.endedReason ??= 'complete'
  }

  #serverCleared(responseId: string | null | undefined): void {
    const response = this.#deps.responses.get(responseId) ?? this.#open?.response
    if (response) response.played = true
    if (!this.#open || !this.audible) return
    this.#open.endedReason = 'cut'
    this.#open.cause = 'the service cleared its audio'
    this.#captions.freeze()
    this.#deps.onTalkedOver()
  }

  #begin(openedBy: OutputUtterance['openedBy'], response: VoiceResponse | undefined): void {
    const now = Date.now()
    const times = { startedAt: now, lastLoud: now, lastTick: now }
    const utterance = {
      ...times,
      openedBy,
      response,
      cause: '',
      measured: false,
      samples: 0,
      sum: 0,
      peak: 0,
    }
    this.#open = utterance
    const script = response?.script
    const fullReadChars = script?.kind === 'read-aloud' && script.readInFull ? script.text.length : undefined
    this.startProbe()
    this.#captions.start(now, () => utterance.response?.transcript ?? '', fullReadChars)
    this.#deps.line.owner.notify('onVoiceTalking', true)
  }

  #sample(): void {
    const rms = this.#deps.readRms()
    const loud = rms !== null && rms >= OUT_SPEAKING_RMS
    if (loud && !this.#open) this.#begin('waveform', this.#deps.responses.unplayed[0])
    const utterance = this.#open
    if (!utterance) return

    const now = Date.now()
    // A page that was starved of timers may have missed sound.
    const stalled = now - utterance.lastTick > OUT_TICK_STALL_MS
    utterance.lastTick = now
    utterance.measured ||= rms !== null
    if (loud) {
      // The service sends a long reading faster than it plays, and no event follows until its end.
      this.#deps.line.activity.note()
      if (interactionOwnsOutput(utterance.startedAt)) interactionMark('firstAudible')
      utterance.samples += 1
      utterance.sum += rms
      utterance.peak = Math.max(utterance.peak, rms)
    }
    if (loud || stalled) utterance.lastLoud = now
    const mayEnd = utterance.endedReason || utterance.openedBy === 'waveform'
    if (mayEnd && now - utterance.lastLoud > OUT_DRAINED_MS) this.#close(false)
  }

  #close(force: boolean): void {
    const utterance = this.#open
    if (!utterance) return
    this.#open = undefined
    if (utterance.response && utterance.openedBy === 'server') utterance.response.played = true
    if (interactionOwnsOutput(utterance.startedAt)) interactionMark('outputEnd')
    if (utterance.measured) this.#report(utterance, force)
    this.#captions.end()
    this.#deps.line.owner.notify('onVoiceTalking', false)
    this.#deps.onClosed()
  }

  #report(utterance: OutputUtterance, force: boolean): void {
    const { response, startedAt, lastLoud, endedReason, cause, samples, sum, peak } = utterance
    // An utterance that was cut before its first sample says nothing about the output device.
    if (samples === 0 && endedReason === 'cut') return
    if (samples === 0) interactionFallback('output-silent')
    const verdict = judgeUtterance({
      transcript: masked(response?.transcript.trim() ?? ''),
      audibleMs: Math.max(0, lastLoud - startedAt),
      cutBy: endedReason === 'cut' ? cause : undefined,
      lastResponseDone: this.#deps.line.slot.lastDone,
      samples,
      sum,
      peak,
      force,
    })
    if (verdict) console[verdict.level](verdict.line)
  }
}
