import type { MicChoice } from '../../../../shared/microphone/choice/rules.ts'
import { stopTracks } from '../../../../shared/microphone/open-microphone.ts'
import { CONNECT_FAILED_LINE } from '../../connection/failures.ts'
import { MicDevice, type MicDeviceDeps } from './device.ts'
import {
  type MicFacts,
  reportDeviceLost,
  reportNoSender,
  reportReopenFailed,
  reportSwapFailed,
  reportTrackEndedAtHold,
  reportTrackMuted,
} from './device-reports.ts'
import { MicOpenError } from './open-error.ts'
import { MicOpener, type MicOpenerDeps } from './opener.ts'
import type { LossCause } from './track-watch.ts'

/** A hold that follows within this time finds the device still open. */
const MIC_RELEASE_DELAY_MS = 4000

type MicSender = Pick<RTCRtpSender, 'replaceTrack'>

interface HoldUse {
  kind: 'hold'
  startedAt: number
  /** Resolves when the owner's recording has reached the present, so that a re-opened device can take over. */
  catchUp(): Promise<void>
  /** Called just before the track is enabled, so that earlier audio can enter the turn first. */
  onLive(where: 'device already open' | 'device re-opened'): void
}

type MicUse = HoldUse | { kind: 'window'; onLive(): void }

interface LineMicrophoneDeps extends MicOpenerDeps, MicDeviceDeps {
  media: MicOpenerDeps['media'] & MicDeviceDeps['media']
  onMicIssue(message: string): void
  onMicDevice(open: boolean): void
  closeConversationWindow(reason: string): void
  /** Ends the line with the status "error". */
  fail(message: string): void
}

/**
 * Owns the line's input device. A push-to-talk line hears only during a use (a hold or a conversation window) and
 * gives the device back between uses; a hands-free line always hears.
 */
export class LineMicrophone {
  readonly #deps: LineMicrophoneDeps
  readonly #opener: MicOpener
  readonly #device: MicDevice
  #sender: MicSender | null = null
  #use: MicUse | null = null
  /** Changes whenever a use starts or ends, so that a slow re-open cannot act on a later use. */
  #holdSeq = 0
  #hotSince = 0
  #muted = false
  #drawGated = false
  #disposed = false
  #releaseTimer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: LineMicrophoneDeps) {
    this.#deps = deps
    this.#opener = new MicOpener(deps)
    this.#device = new MicDevice(deps, {
      onLost: (track, why) => this.#handleLoss(track, why),
      onMuted: (track) => {
        reportTrackMuted(track, this.#facts)
        if (this.#facts.capturing || !deps.pttMode) deps.onMicIssue('Your mic is muted by the system.')
      },
    })
  }

  /** The connection has its audio sender, so a use can begin. */
  get isReady(): boolean {
    return this.#sender !== null
  }

  get isOpen(): boolean {
    return this.#device.stream !== null
  }

  get released(): boolean {
    return this.isReady && !this.isOpen
  }

  get muted(): boolean {
    return this.#muted
  }

  get choice(): MicChoice | undefined {
    return this.#opener.lastChoice
  }

  /** When the device last became live for a use; 0 while it is closed or being opened. */
  get hotSince(): number {
    return this.#hotSince
  }

  get isHot(): boolean {
    return this.#hotSince > 0 && this.#device.track?.enabled === true
  }

  /** The first open, for the connect. Rejects with a `MicOpenError`. */
  async open(): Promise<MediaStreamTrack | null> {
    const stream = await this.#opener.openMic()
    if (this.#disposed) {
      stopTracks(stream)
      return null
    }
    this.#device.adopt(stream)
    if (!this.#deps.pttMode) this.#hotSince = Date.now()
    this.#updateTrack()
    this.#deps.onMicDevice(true)
    return this.#device.track ?? null
  }

  /** Without a first open, the first use opens the device. */
  attach(sender: MicSender): void {
    if (!this.#disposed) this.#sender = sender
  }

  setMuted(muted: boolean): void {
    this.#muted = muted
    this.#updateTrack()
  }

  /** Silences the current hold while the user draws. */
  setDrawGated(gated: boolean): void {
    this.#drawGated = gated
    this.#updateTrack()
  }

  /** Makes the microphone live for `use`, which replaces any other. */
  beginUse(use: MicUse): void {
    if (this.#disposed) return
    clearTimeout(this.#releaseTimer)
    this.#use = use
    this.#holdSeq++
    if (use.kind === 'hold' && this.#device.track?.readyState === 'ended') {
      reportTrackEndedAtHold(this.#facts)
      this.#closeDevice()
    }
    if (!this.isOpen) {
      void this.#reacquire()
      return
    }
    this.#goLive('device already open')
    if (use.kind === 'hold')
      console.log(`[jarn-latency] ptt-hot ${Date.now() - use.startedAt}ms (device already open)`)
  }

  /** Does nothing when another kind of use has taken over. */
  endUse(kind: MicUse['kind'], { keepDevice = false } = {}): void {
    if (this.#use?.kind !== kind) return
    this.#use = null
    this.#holdSeq++
    this.#updateTrack()
    // The re-open that the use started is stale now, and a hands-free line must not stay deaf.
    if (!this.#deps.pttMode && this.released) void this.#reacquire()
    if (!keepDevice) this.releaseSoon()
  }

  releaseSoon(): void {
    clearTimeout(this.#releaseTimer)
    if (this.#deps.pttMode && !this.#use && !this.#disposed)
      this.#releaseTimer = setTimeout(() => this.release(), MIC_RELEASE_DELAY_MS)
  }

  /** Gives the device back, unless a hold or a hands-free line needs it. The connection stays up. */
  release(): void {
    clearTimeout(this.#releaseTimer)
    if (this.#disposed || !this.#deps.pttMode || this.#facts.capturing) return
    // A device that is still being opened must not be adopted afterwards.
    this.#holdSeq++
    if (this.isOpen) {
      this.#sender?.replaceTrack(null).catch(() => {})
      console.log('[jarn-realtime] mic device released — session stays live (next hold skips the connect)')
    }
    this.#closeDevice()
  }

  /** The audio service's end closes the device, but its track does not always say so. */
  noteAudioServiceGone(): void {
    if (this.#device.track) this.#handleLoss(this.#device.track, 'ended')
  }

  dispose(): void {
    clearTimeout(this.#releaseTimer)
    this.#disposed = true
    this.#use = null
    this.#sender = null
    this.#holdSeq++
    this.#hotSince = 0
    this.#device.close()
  }

  get #facts(): MicFacts {
    const capturing = this.#use?.kind === 'hold'
    return { capturing, ptt: this.#deps.pttMode, released: this.released, lastChoice: this.choice }
  }

  get #isWanted(): boolean {
    return this.#use !== null || !this.#deps.pttMode
  }

  #updateTrack(): void {
    const allowed = this.#facts.capturing ? !this.#drawGated : !this.#muted
    this.#device.setEnabled(this.#hotSince > 0 && this.#isWanted && allowed)
  }

  #goLive(where: Parameters<HoldUse['onLive']>[0]): void {
    this.#hotSince = Date.now()
    this.#use?.onLive(where)
    this.#updateTrack()
  }

  #closeDevice(): void {
    this.#device.close()
    this.#hotSince = 0
    this.#deps.onMicDevice(false)
  }

  #handleLoss(track: MediaStreamTrack, why: LossCause): void {
    const { pttMode, onMicIssue, closeConversationWindow } = this.#deps
    const { capturing } = this.#facts
    reportDeviceLost(track, why, this.#facts)
    this.#closeDevice()
    if (capturing || !pttMode) {
      onMicIssue(`Your mic disconnected. ${capturing ? 'Reopening it…' : 'Reconnecting…'}`)
      void this.#reacquire()
    } else if (this.#use) {
      closeConversationWindow('the mic device disappeared')
      onMicIssue('Your mic disconnected. Hold the key to talk.')
    } else console.log('[jarn-realtime] mic gone between holds — the next hold opens a fresh device')
  }

  async #reacquire(): Promise<void> {
    const seq = this.#holdSeq
    const startedAt = Date.now()
    let stream: MediaStream
    try {
      stream = await this.#opener.openMic()
    } catch (error) {
      const failure = error instanceof MicOpenError ? error : new MicOpenError('unknown')
      reportReopenFailed(failure, this.#facts)
      if (seq === this.#holdSeq) this.#deps.fail(failure.message)
      return
    }
    if (seq === this.#holdSeq && this.#use?.kind === 'hold') await this.#use.catchUp()
    if (seq !== this.#holdSeq) return stopTracks(stream)

    this.#device.adopt(stream)
    this.#updateTrack()
    if (!(await this.#swapIn(stream))) return
    // A use that began during the swap found the device open and relies on it, so only the absence of one counts.
    if (!this.#isWanted) return this.release()
    this.#goLive('device re-opened')
    this.#deps.onMicDevice(true)
    this.#logReopened(Date.now() - startedAt)
  }

  /** Returns true when the stream is in the connection and still the line's device. */
  async #swapIn(stream: MediaStream): Promise<boolean> {
    const [sender, track] = [this.#sender, this.#device.track]
    if (!sender || !track) {
      reportNoSender({ hasSender: Boolean(sender), hasTrack: Boolean(track) }, this.#facts)
      this.#deps.fail(CONNECT_FAILED_LINE)
      return false
    }
    try {
      await sender.replaceTrack(track)
      return this.#device.stream === stream
    } catch (error) {
      if (this.#device.stream !== stream) return false
      reportSwapFailed(error, this.#facts)
      this.#deps.fail(CONNECT_FAILED_LINE)
      return false
    }
  }

  #logReopened(ms: number): void {
    const use = this.#use
    if (use?.kind === 'hold')
      console.log(
        `[jarn-latency] ptt-hot ${Date.now() - use.startedAt}ms (device re-opened in ${ms}ms, session kept)`,
      )
    else
      console.log(
        `[jarn-realtime] mic device re-opened in ${ms}ms (${use ? 'conversation window is live' : 'hands-free session kept'})`,
      )
  }
}
