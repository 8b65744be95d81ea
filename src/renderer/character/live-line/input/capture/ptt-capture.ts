/*
 * Runs one push-to-talk hold from the press to its commit or refusal. A press silences the voice,
 * clears the service's input buffer, appends what was recorded before the microphone went live,
 * and then takes the microphone. While the hold is open, recorded audio is spliced in as the
 * device catches up, and time spent drawing is counted apart. Key release, cancel and the probe
 * all end in the same finish step, which closes the hold first and judges it afterwards. Only a
 * hold that passes is committed and arms the transcript gate. The current hold object is the
 * shared state: when it is null, ending again does nothing.
 */
import { pause } from '../../../../../shared/util/pause.ts'
import { interactionEnd, interactionMark } from '../../../../shared/trace/interaction-clock.ts'
import type { Line } from '../../line.ts'
import type { LateHead } from '../../parts/input.ts'
import type { TurnEnd } from '../meter/endpointer.ts'
import type { InputProbe, ProbedCapture } from '../meter/input-probe.ts'
import type { JudgeHoldDeps } from '../meter/judge-hold.ts'
import type { LineMicrophone } from '../microphone/line-microphone.ts'
import type { DuplexMetricsTracker } from '../turn-taking/duplex-metrics.ts'
import type { PressCutLine } from './cut-line.ts'
import { DrawingTime } from './drawing.ts'
import { type EndedHold, screenHold } from './screen-hold.ts'
import type { TranscriptGate } from './transcript-gate.ts'

/** Recorded audio arrives in chunks of up to 32 ms, so a smaller lag is normal. */
const RECORDING_LAG_MS = 80
const CATCH_UP_POLL_MS = 20
/**
 * Bounds the wait for queued chunks, so a recorder that stays behind cannot keep the catch-up loop
 * going: at 20 ms a poll, that is at most about 50 rounds.
 */
const CATCH_UP_MAX_MS = 1000

type CaptureLine = Pick<
  Line,
  'channel' | 'owner' | 'turns' | 'activity' | 'output' | 'window' | 'closing' | 'life' | 'interrupt'
>

interface PttCaptureDeps extends JudgeHoldDeps {
  microphone: LineMicrophone
  gate: TranscriptGate
  cutLine: PressCutLine
  metrics: DuplexMetricsTracker
  startProbe(capture: ProbedCapture): InputProbe
  wakeLevelLoop(): void
}

type RecordedAudio = NonNullable<ReturnType<LateHead>>

/**
 * What the caller knows at the press. The prebuffer is audio already recorded and is appended
 * once, at the start. The late head is a function that is called again later and may return
 * nothing.
 */
interface Press {
  startedAt: number
  held: boolean
  prebuffer?: RecordedAudio | null
  lateHead?: LateHead | null
}

/**
 * Mutable state of the open hold. The callbacks given to the microphone keep this object, so a
 * callback that outlives its hold still refers to its own hold and not to the next one.
 */
interface Hold extends Pick<Press, 'startedAt' | 'lateHead'> {
  /** Audio that entered the turn as events, not through the microphone's track. */
  appendedMs: number
  drawing: DrawingTime
  probe: InputProbe
}

/** Makes a push-to-talk hold one turn on the line, from the press to the commit. */
export class PttCapture {
  readonly #line: CaptureLine
  readonly #deps: PttCaptureDeps
  #hold: Hold | null = null
  #isDrawing = false

  constructor(line: CaptureLine, deps: PttCaptureDeps) {
    this.#line = line
    this.#deps = deps
  }

  get isOpen(): boolean {
    return this.#hold !== null
  }

  /** Returns whether a capture is open afterwards. */
  begin({ startedAt, held, prebuffer, lateHead }: Press): boolean {
    const { life, channel, window, activity } = this.#line
    const { microphone, startProbe, wakeLevelLoop } = this.#deps
    // A refusal here leaves everything untouched: the voice plays on and no buffer is cleared.
    if (life.closed || life.inDropGrace || !channel.isOpen || !microphone.isReady) return false
    // A second press during an open hold keeps the first one. Its start time, prebuffer and late
    // head are ignored.
    if (this.#hold) return true

    this.#silenceVoice()
    const probe = startProbe({ startedAt, held, end: (how) => this.finish(how) })
    const hold: Hold = { startedAt, lateHead, appendedMs: 0, drawing: new DrawingTime(), probe }
    // Drawing may have begun before the press, so the new clock starts from the current state
    // rather than from false.
    hold.drawing.set(this.#isDrawing)
    this.#hold = hold
    wakeLevelLoop()
    window.close('push-to-talk press (the hold takes over)', { keepDevice: true })

    // The clear must precede the prebuffer. In the other order it would throw away the words
    // spoken before the microphone went live.
    channel.send({ type: 'input_audio_buffer.clear' })
    if (prebuffer?.chunks.length)
      console.log(
        `[jarn-latency] ptt-prebuffer flushed ${this.#append(hold, prebuffer)} of pre-live hold audio into the turn`,
      )
    activity.note()
    microphone.beginUse({
      kind: 'hold',
      startedAt,
      catchUp: () => this.#catchUp(hold),
      onLive: (where) => this.#spliceLateHead(hold, where),
    })
    return true
  }

  setDrawing(on: boolean): void {
    if (on === this.#isDrawing) return
    // The gate and the flag change even when no hold is open, so that the next press can pick the
    // state up.
    this.#gateForDrawing(on)
    if (!this.#hold) return
    this.#hold.drawing.set(on)
    console.log(
      on
        ? '[jarn-latency] ptt-drawing: mic held while the mark is drawn'
        : `[jarn-latency] ptt-drawing: rest, mic live (${this.#hold.drawing.ms}ms drawn so far)`,
    )
  }

  finish({ commit, reason }: TurnEnd): void {
    const hold = this.#hold
    // The probe and the key can both end a hold. Whichever comes second finds null here, so one
    // hold is not committed twice.
    if (!hold) return
    // Must run before the close, which copies the appended time into the figure that the hold is
    // judged by.
    if (commit) this.#spliceLateHead(hold, 'release before re-open')
    const ended = this.#close(hold, reason)
    if (!commit)
      console.log(
        `[jarn-latency] ptt-turn cancelled (${reason}) after ${ended.holdMs}ms, micHot=${ended.micMs}ms — nothing was sent`,
      )
    const refusal = commit ? screenHold(this.#deps, ended) : reason
    if (refusal === null) {
      this.#commit(ended)
      return
    }
    this.#line.channel.send({ type: 'input_audio_buffer.clear' })
    this.#line.owner.notify('onCaptureEnd', { committed: false, reason: refusal })
    // Only a released hold that was refused for drawing alone gives the cut line back. After a
    // cancel or a hold that was too short, it stays unsaid here.
    if (!commit || refusal !== 'no-ask') return
    interactionEnd('no-ask')
    this.#deps.cutLine.respeak('the hold only drew')
  }

  dispose(): void {
    // Teardown sends and reports nothing. It stops the probe and lifts the mute that the press put
    // on.
    if (!this.#hold) return
    this.#hold.probe.stop()
    this.#hold = null
    this.#line.output.setMuted(false)
  }

  #silenceVoice(): void {
    const line = this.#line
    line.life.cancelDeferredStop('push-to-talk press')
    line.closing.reopen()
    line.turns.supersede()
    // Reads the line in progress, which the interrupt on the next line would end.
    this.#deps.cutLine.remember()
    line.interrupt({ reason: 'push-to-talk press (user took the floor)' })
    // Audio that the service has already sent would otherwise play on.
    line.output.setMuted(true)
  }

  #gateForDrawing(on: boolean): void {
    this.#isDrawing = on
    this.#deps.microphone.setDrawGated(on)
  }

  /** Returns the audio's size for a log line. */
  #append(hold: Hold, { chunks, ms }: RecordedAudio): string {
    for (const audio of chunks) this.#line.channel.send({ type: 'input_audio_buffer.append', audio })
    hold.appendedMs += ms
    return `${ms}ms (${chunks.length} chunks)`
  }

  /** Opening a device can block the page. The chunks that queued up meanwhile would be lost to an early splice. */
  async #catchUp(hold: Hold): Promise<void> {
    const deadline = Date.now() + CATCH_UP_MAX_MS
    while (this.#hold === hold && Date.now() < deadline) {
      const endAt = this.#appendRecorded(hold, 'device re-opened')?.endAt
      // Stops when there is nothing more to read or the newest chunk is recent enough. A chunk
      // that ended 200 ms ago leads to another poll; one that ended 60 ms ago counts as caught up.
      if (endAt === undefined || Date.now() - endAt <= RECORDING_LAG_MS) return
      await pause(CATCH_UP_POLL_MS)
    }
  }

  #spliceLateHead(hold: Hold, where: string): void {
    this.#appendRecorded(hold, where)
    // Dropping the reader keeps a later splice, such as the one on release, from appending after
    // the live track has taken over.
    hold.lateHead = null
  }

  #appendRecorded(hold: Hold, where: string): RecordedAudio | undefined {
    const audio = hold.lateHead?.() ?? undefined
    if (audio?.chunks.length)
      console.log(
        `[jarn-latency] ptt-late-head spliced ${this.#append(hold, audio)} of re-acquire-gap audio into the turn (${where})`,
      )
    return audio
  }

  #close({ startedAt, appendedMs, drawing, probe }: Hold, reason: string): EndedHold {
    const { microphone } = this.#deps
    // Has to be read before the microphone's use ends below. A microphone that is not live counts
    // as 0.
    const liveMs = microphone.hotSince ? Date.now() - microphone.hotSince : 0
    this.#hold = null
    microphone.endUse('hold')
    this.#gateForDrawing(false)
    this.#line.output.setMuted(false)
    this.#line.activity.note()
    // Drawing time is taken off the live time but not off the appended audio. With 900 ms live,
    // 300 ms drawn and 120 ms appended, micMs is 720. If more was drawn than was live, the live
    // part stops at 0 and the appended part still counts.
    return {
      reason,
      holdMs: Date.now() - startedAt,
      micMs: Math.max(0, liveMs - drawing.ms) + appendedMs,
      drawnMs: drawing.drew ? drawing.ms : undefined,
      released: microphone.released,
      choice: microphone.choice,
      heard: probe.stop(),
    }
  }

  #commit({ reason, holdMs, micMs, drawnMs }: EndedHold): void {
    const drawn = drawnMs === undefined ? '' : ` drawn=${drawnMs}ms`
    console.log(`[jarn-latency] ptt-turn committed (${reason}) hold=${holdMs}ms micHot=${micMs}ms${drawn}`)
    interactionMark('captureStop')
    this.#line.channel.send({ type: 'input_audio_buffer.commit' })
    this.#deps.metrics.markSpeechEnd(Date.now(), reason)
    interactionMark('asrCommit')
    // The gate notes the current commit number and later accepts only a higher one, so it is armed
    // right after sending, before the acknowledgement is counted.
    this.#deps.gate.arm(reason)
    this.#line.owner.notify('onCaptureEnd', { committed: true, reason })
  }
}
