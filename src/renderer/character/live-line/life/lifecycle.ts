/*
 * Runs one voice line from its connect, through seeding and live use, to a single teardown. The
 * owner, the transport, the idle check and a failed connect can each end it, and all of them go
 * through the same private step. That step aborts a signal which serves as the closed flag,
 * cancels a pending connect and runs the registered releases. Only the caller that closed the line
 * reports the end, and a closed line is not reopened.
 */
import type { QuietState } from '../../../../shared/ipc/audio.ts'
import { textItemEvent } from '../../../../shared/voice/realtime/client-events.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import { connect } from '../connection/connect.ts'
import { dispatchMessage } from '../connection/dispatch.ts'
import { CONNECT_FAILED_LINE, ConnectError, LineRefused } from '../connection/failures.ts'
import { Transport, type TransportServices } from '../connection/transport.ts'
import type { Line, LineLife } from '../line.ts'
import type { ConnectFailure, RealtimeOptions } from '../session.ts'
import { excerpt } from '../state/masked.ts'
import { DeferredStop } from './deferred-stop.ts'
import { watchIdle } from './idle.ts'
import { seedConversationItems } from './seed.ts'

const HELLO_CONTEXT =
  'They explicitly opened this conversation. Offer a brief hello; past conversation is history, not current screen context.'

export interface LifecycleServices extends TransportServices {
  jarn: Pick<Window['jarn'], 'realtimeToken' | 'busyQuiet' | 'onAudioServiceGone'>
  recent: Pick<RecentConversation, 'priorConversationTurns'>
  greetingCadence: { eligible(): boolean; accepted(): void }
}

/** Takes a line from its connect to its teardown. The owner receives exactly one report of how it ended. */
export class Lifecycle implements LineLife {
  readonly #line: Line
  readonly #services: LifecycleServices
  readonly #transport: Transport
  readonly #deferredStop: DeferredStop
  readonly #teardown = new AbortController()

  constructor(line: Line, services: LifecycleServices) {
    this.#line = line
    this.#services = services
    this.#deferredStop = new DeferredStop(line, () => this.stop())
    // The callbacks look up the line's parts only when they run, since those may not be built yet.
    // The channel belongs to the state, which exists earlier.
    this.#transport = new Transport(services, line.channel, {
      onRemoteStream: (stream) => line.output.attach(stream),
      onMessage: (message) => dispatchMessage(line, message),
      onDropped: (state) => this.#dropTransport(state),
    })
  }

  get closed(): boolean {
    return this.#teardown.signal.aborted
  }

  get inDropGrace(): boolean {
    return this.#transport.inDropGrace
  }

  /** Resolves when the line is live or has ended. */
  async open({ greet = true, lazyMic = false }: RealtimeOptions): Promise<void> {
    // The owner must have the session before its first callback.
    await Promise.resolve()
    if (this.closed) return
    const { jarn } = this.#services
    const { signal } = this.#teardown
    this.#atTeardown(jarn.onAudioServiceGone(() => this.#line.input.audioServiceGone()))
    this.#line.owner.notify('onStatus', 'connecting')
    // The owner may have stopped the line from inside the callback.
    if (this.closed) return

    // Asked before the connect so that both run side by side. A failed query counts as not quiet,
    // so it does not hold the hello back.
    const quiet = greet ? jarn.busyQuiet().catch(() => ({ quiet: false, reasons: [] })) : undefined
    try {
      await connect({ line: this.#line, transport: this.#transport, jarn, lazyMic, signal })
    } catch (error) {
      this.#connectFailed(error)
    }
    // True after a failed connect, which has torn the line down by now, and after a stop while
    // connecting.
    if (this.closed) return
    this.#goLive()
    // Not awaited, so a slow answer does not delay the caller of open.
    void quiet?.then((state) => this.#sayHello(state))
  }

  stop(): void {
    if (this.#tearDown()) this.#line.owner.notify('onStatus', 'ended')
  }

  async stopWhenQuiet(cause: string): Promise<void> {
    if (!this.closed) await this.#deferredStop.stopWhenQuiet(cause)
  }

  cancelDeferredStop(reason: string): void {
    this.#deferredStop.cancel(reason)
  }

  fail(message: string, failure?: ConnectFailure): void {
    if (this.#tearDown()) this.#line.owner.notify('onStatus', 'error', message, failure)
  }

  #connectFailed(error: unknown): void {
    // A stop aborts the connect, and the rejection that may follow must not add a second report to
    // "ended".
    if (this.closed) return
    if (error instanceof LineRefused) {
      this.#tearDown()
      this.#line.owner.notify('onBlocked', error.message, { reason: error.reason })
    } else if (error instanceof ConnectError) {
      this.fail(error.message, { terminal: error.terminal, retryAfterMs: error.retryAfterMs })
    } else {
      console.warn('[jarn-realtime] connect failed', error)
      this.fail(CONNECT_FAILED_LINE)
    }
  }

  #goLive(): void {
    const line = this.#line
    const { channel, input, record } = line
    channel.send({ type: 'input_audio_buffer.clear' })
    if (line.pttMode) input.releaseMicSoon()
    // Idle time counts from here, so a slow connect does not use any of it up.
    line.activity.note()
    this.#atTeardown(watchIdle(line, (cause) => this.stopWhenQuiet(cause)))

    // On "live" the owner sends the ask that it has kept, which must follow the history.
    for (const { role, text } of seedConversationItems(
      record.turns,
      this.#services.recent.priorConversationTurns(),
    )) {
      // Only turns that the channel took are held in the record.
      if (channel.send(textItemEvent(role, text))) record.holdText(role, text)
    }
    line.owner.notify('onStatus', 'live')
  }

  #sayHello({ quiet, reasons }: QuietState): void {
    const { asks, output, input, turns } = this.#line
    const { greetingCadence } = this.#services
    // The answer may come late. By then the line may be closed, or the user may be talking or have
    // committed a turn, and a hello would cut across that.
    if (this.closed || input.capturing || turns.commitSeq > 0) return
    if (quiet) {
      console.log(
        `[jarn-realtime] opening hello held: on a call or sharing the screen (${reasons.join(', ')})`,
      )
    } else if (greetingCadence.eligible()) {
      asks.userSpokeSinceLastTask = false
      // A hello that the output declines leaves the cadence untouched, so it neither starts the
      // quiet gap nor uses up a direction.
      if (output.narrate('greeting', HELLO_CONTEXT)) greetingCadence.accepted()
    }
  }

  #dropTransport(state: string): void {
    if (this.closed) return
    const { owner, output } = this.#line
    console.warn(`[jarn-realtime] connection ${state} — tearing down`)
    // Must be read before the teardown, which disposes of the output.
    const lost = output.lineInProgress
    // The line is already closed when the owner hears of the drop, so a stop from one of these
    // callbacks does nothing.
    this.#tearDown()
    owner.notify('onTransportDropped')
    owner.notify('onStatus', 'error', 'Connection dropped')
    if (!lost) return
    console.log(`[jarn-realtime] spoken line lost to the drop, handing it back: ${excerpt(lost, 60)}`)
    owner.notify('onSpokenLineLost', lost)
  }

  #atTeardown(release: () => void): void {
    // An abort fires once, so a release added after it would never run. Callers must register
    // while the line is open.
    this.#teardown.signal.addEventListener('abort', release)
  }

  /** Returns false when the line was closed already. */
  #tearDown(): boolean {
    if (this.closed) return false
    const { activity, window, input, output, asks, record } = this.#line
    // Comes first so that the line counts as closed while its parts go down: a stop or fail that
    // they trigger returns without a second report. The registered releases run inside this call.
    this.#teardown.abort()
    // Also releases callers that still wait in stopWhenQuiet.
    this.#deferredStop.dispose()
    activity.reportLinger(null)
    window.close('session teardown', { keepDevice: true })
    input.clearTranscriptGate('session teardown')
    this.#transport.close()
    // The output's probe uses the input's audio context.
    output.dispose()
    input.dispose()
    asks.dispose()
    record.end()
    return true
  }
}
